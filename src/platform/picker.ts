export interface Picker {
  dateOf(path: string): Date | null // of the file that was picked: the copy at this path has another one
  photo(from: 'gallery' | 'camera'): Promise<string | null>
  photos(limit: number): Promise<string[]> // of more than the limit, the first ones
  video(from: 'gallery' | 'camera'): Promise<string | null>
  media(limit: number): Promise<string[]> // the same with videos among them
  audio(): Promise<string | null>
  originals(limit: number): Promise<File[]> // photos and videos as they are, not copied: they stay readable while the page lives
}
