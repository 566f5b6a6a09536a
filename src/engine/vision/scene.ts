import { encodedPixels } from '@/engine/pixels'
import type { VisionModels } from '@/engine/vision/models'
import { type People, type PeopleFindings, peopleIn } from '@/engine/vision/people'
import type { Breathe, Face } from '@/engine/vision/seen'
import type { Pixels } from '@/platform/codec'

/** Answers that took a model to find. */
export type Findings = PeopleFindings

/** A picture, and what can be asked about it. */
export class Scene {
  readonly #people: People

  constructor(
    readonly pixels: Pixels,
    readonly models: VisionModels,
    readonly breathe: Breathe,
    readonly findings: Findings,
    /** The file that holds exactly this picture as PNG, if there is one. */
    readonly file?: Blob,
  ) {
    this.#people = peopleIn(pixels, models, breathe, findings)
  }

  /** The picture as a PNG file. */
  async png(): Promise<Blob> {
    // The file cannot be read any more once it was overwritten.
    const kept = await this.file?.arrayBuffer().catch(() => null)
    return kept ? new Blob([kept], { type: 'image/png' }) : encodedPixels(this.pixels, 'image/png')
  }

  faces(): Promise<Face[]> {
    return this.#people.faces()
  }

  /** For every pixel how much of it is a person, from 0 to 255. */
  person(): Promise<Uint8ClampedArray> {
    return this.#people.everybody()
  }
}
