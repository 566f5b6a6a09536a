export interface Handover {
  readonly needsTap: boolean // a browser opens its share sheet only right after a tap, and the last one is too long ago
  share(what: {
    files?: string[]
    text?: string
    title?: string
    url?: string
  }): Promise<'completed' | 'dismissed' | 'downloaded' | 'copied'>
  saveToGallery(paths: string[]): Promise<void>
  copyText(text: string): Promise<void>
  pasteText(): Promise<string | null>
  openUrl(url: string): boolean // http, https, mailto and tel; anything else: false
  webFrame(url: string): { src: string; sandbox: string } | null // for the page that shows a site inside the app
}
