export interface Picker {
  photo(from: 'gallery' | 'camera'): Promise<string | null>
  video(from: 'gallery' | 'camera'): Promise<string | null>
  media(limit: number): Promise<string[]> // of more than the limit, the first ones
  audio(): Promise<string | null>
}
