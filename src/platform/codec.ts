export interface Pixels {
  width: number
  height: number
  data: Uint8ClampedArray
} // RGBA, top row first
export type ImageSource = string | Blob // a path, or the file itself
export interface Codec {
  // pictures come out upright
  size(image: ImageSource): Promise<{ width: number; height: number; type: string; frames: number }>
  decode(image: ImageSource, size?: { width: number; height: number }): Promise<ImageBitmap>
  frames(image: ImageSource): AsyncIterable<{ image: ImageBitmap; seconds: number }> // GIF, animated WebP; seconds: how long it stands
  pixels(image: ImageBitmap): Pixels
  encode(image: ImageBitmap | Pixels, type: 'png' | 'jpeg' | 'webp', quality?: number): Promise<Blob>
}
