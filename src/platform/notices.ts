/** The query of a link that leads to the result of a job. */
export const finishedJobKey = 'finishedJob'
export const linkOfJob = (id: string): string => `/?${finishedJobKey}=${encodeURIComponent(id)}`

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
