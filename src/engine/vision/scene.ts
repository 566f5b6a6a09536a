import { encodedPixels } from '@/engine/pixels'
import type { Breathe, Face, VisionModels } from '@/engine/vision/models'
import type { Pixels } from '@/platform/codec'

/** Answers that took a model to find. */
export interface Findings {
  faces?: Promise<Face[]>
  person?: Promise<Uint8ClampedArray>
}

/** A picture, and what can be asked about it. */
export class Scene {
  constructor(
    readonly pixels: Pixels,
    readonly models: VisionModels,
    readonly breathe: Breathe,
    readonly findings: Findings,
    /** The file that holds exactly this picture as PNG, if there is one. */
    readonly file?: Blob,
  ) {}

  /** The picture as a PNG file. */
  async png(): Promise<Blob> {
    // The file cannot be read any more once it was overwritten.
    const kept = await this.file?.arrayBuffer().catch(() => null)
    return kept ? new Blob([kept], { type: 'image/png' }) : encodedPixels(this.pixels, 'image/png')
  }

  faces(): Promise<Face[]> {
    this.findings.faces ??= this.#kept('faces', this.models.findFaces(this.pixels, this.breathe))
    return this.findings.faces
  }

  /** For every pixel how much of it is a person, from 0 to 255. */
  person(): Promise<Uint8ClampedArray> {
    this.findings.person ??= this.#kept(
      'person',
      this.faces().then((faces) => this.models.findPerson(this.pixels, faces, this.breathe)),
    )
    return this.findings.person
  }

  /** What failed or was stopped is asked again the next time. */
  #kept<T>(what: keyof Findings, search: Promise<T>): Promise<T> {
    search.catch(() => delete this.findings[what])
    return search
  }
}
