import { encodedPixels } from '@/engine/pixels'
import type { VisionModels } from '@/engine/vision/models'
import { foundOnce, type People, type PeopleFindings, peopleIn } from '@/engine/vision/people'
import type { CoarseMask } from '@/engine/vision/refinedMask'
import type { Breathe, Face } from '@/engine/vision/seen'
import { firstShape, type SubjectFinder } from '@/engine/vision/subject/shape'
import { subjectIn } from '@/engine/vision/subject/subject'
import { browserSessions } from '@/engine/vision/trained/browserSessions'
import type { Pixels } from '@/platform/codec'

/** Answers that took a model to find. */
export type Findings = PeopleFindings & Partial<Record<'shape' | 'subject', Promise<unknown>>>

const finder: SubjectFinder = { sessions: browserSessions, size: 'small' }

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

  /** Roughly where the subject is, within a second or so. */
  shape(): Promise<CoarseMask> {
    return foundOnce(this.findings, 'shape', () => firstShape(this.pixels, finder))
  }

  /** The same for every pixel, with loose hair and soft edges; null when nothing stands out. */
  subject(): Promise<Uint8ClampedArray | null> {
    const { pixels, models, breathe } = this
    return foundOnce(this.findings, 'subject', async () =>
      subjectIn(pixels, this.#people, models, finder, { first: await this.shape(), breathe }),
    )
  }
}
