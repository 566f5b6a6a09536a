export interface Notice {
  id: string
  title: string
  body: string
  link?: string
  image?: string
  quiet?: boolean // replaces the notice with this id without a sound
  atMs?: number // later instead of now
}
export interface Notices {
  show(notice: Notice): Promise<boolean>
  cancel(id: string): Promise<void>
}
