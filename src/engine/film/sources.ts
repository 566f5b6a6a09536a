import type { Input, VideoSample } from 'mediabunny'
import { ClipFrames, type Waiting } from '@/engine/film/clipFrames'
import type { Drawing } from '@/engine/film/drawing'
import { openDrawing } from '@/engine/film/drawings'
import { FrameTexture, type Picture } from '@/engine/film/picture'
import { sizeOn } from '@/engine/film/place'
import type { Medium, Shown } from '@/engine/film/scene'
import type { Passes } from '@/engine/gpu/passes'
import type { Size } from '@/engine/media/frameSize'

/** Where a scene's files come from. */
export interface SceneFiles {
  open(path: string): Promise<Input>
  /** Hears of a file that cannot be used. It is left out, unless this throws. */
  failed(path: string, error: unknown): void
}

/** Phones open no more decoders than these, encoders counted, and take them away without a word. */
const mostFilms = 4
/** Pictures that were needed last stay for a way back. */
const mostDrawings = 6
/** So many films, and as many other things, are made ready before their time. */
const mostEarly = 2

interface Film {
  readonly frames: ClipFrames
  readonly texture: FrameTexture
}
type Source = Film | Drawing
export type Wanted = Pick<Shown, 'id' | 'medium'>

const isFilm = (source: Source): source is Film => 'frames' in source
const pathOf = (medium: Medium): string => ('path' in medium ? medium.path : '')
const nameOf = ({ id, medium }: Wanted): string => `${id} ${pathOf(medium)}`

/** Everything that is shown, open while it is needed: decoders, and pictures on the card. */
export class Sources {
  /** What was needed last stands at the end. */
  readonly #open = new Map<string, Source>()
  #most = mostFilms

  constructor(
    readonly passes: Passes,
    readonly files: SceneFiles,
  ) {}

  /** What something shows now, about `size` large; good until the next one. Null when it cannot be shown. */
  async picture(wanted: Wanted, size: Size, waiting?: Waiting<Picture>): Promise<Picture | null> {
    const { medium } = wanted
    const source = this.#source(wanted)
    if (!source) return null
    try {
      if (!isFilm(source)) return medium.kind === 'film' ? null : await source.at(medium, size)
      const { frames, texture } = source
      const see = async (frame: VideoSample) => waiting?.see(await texture.show(frame))
      const frame = await frames.at(secondOf(medium), waiting && { isOver: waiting.isOver, see })
      return frame && (await texture.show(frame))
    } catch (error) {
      this.files.failed(pathOf(medium), error)
      return null
    }
  }

  /** A frame as its decoder left it; good until the next one. */
  async frame(wanted: Wanted): Promise<VideoSample | null> {
    const source = this.#source(wanted)
    return source && isFilm(source) ? source.frames.at(secondOf(wanted.medium)) : null
  }

  /** Opens what shows soon, and closes what is over where there is no room for more. */
  arrange(now: readonly Wanted[], next: readonly Shown[], canvas: Size): void {
    const needed = new Set(now.map(nameOf))
    let films = now.filter(({ medium }) => medium.kind === 'film').length
    const early = next.filter((one) => !needed.has(nameOf(one)))
    const [soonFilms, soonThings] = [true, false].map((isFilm) =>
      early.filter(({ medium }) => (medium.kind === 'film') === isFilm).slice(0, mostEarly),
    )
    for (const one of [...soonFilms!, ...soonThings!]) {
      if (one.medium.kind === 'film' && ++films > this.#most) continue
      needed.add(nameOf(one))
      const source = this.#source(one)
      if (source && isFilm(source)) source.frames.warm(secondOf(one.medium))
      // Whoever asks for it in its time is told.
      else this.picture(one, sizeOn(canvas, one.place)).catch(() => {})
    }
    const open = [...this.#open]
    this.#closeSome(
      open.filter(([, source]) => isFilm(source)),
      needed,
      this.#most,
    )
    this.#closeSome(
      open.filter(([, source]) => !isFilm(source)),
      needed,
      mostDrawings,
    )
  }

  /** Closes everything but what shows now. */
  rest(now: readonly Wanted[]): void {
    this.#closeSome([...this.#open], new Set(now.map(nameOf)), 0)
  }

  share(isNeeded: boolean): void {
    this.#most = isNeeded ? 1 : mostFilms
  }

  /** A file has changed or is there at last. */
  async forget(path: string): Promise<void> {
    for (const [name, source] of this.#open) if (name.endsWith(` ${path}`)) await this.#close(name, source)
  }

  async close(): Promise<void> {
    await Promise.all([...this.#open].map(([name, source]) => this.#close(name, source)))
  }

  #closeSome(open: readonly [string, Source][], needed: ReadonlySet<string>, most: number): void {
    const idle = open.filter(([name]) => !needed.has(name))
    for (const [name, source] of idle.slice(0, Math.max(0, open.length - most))) void this.#close(name, source)
  }

  async #close(name: string, source: Source): Promise<void> {
    this.#open.delete(name)
    await (isFilm(source) ? source.frames : source).close()
    if (isFilm(source)) source.texture.release()
  }

  #source(wanted: Wanted): Source | null {
    const name = nameOf(wanted)
    const source = this.#open.get(name) ?? this.#opened(wanted.medium)
    if (!source) return null
    this.#open.delete(name)
    this.#open.set(name, source)
    return source
  }

  #opened(medium: Medium): Source | null {
    if (medium.kind !== 'film') return openDrawing(medium.kind, this.passes)
    return {
      frames: new ClipFrames(() => this.files.open(medium.path)),
      texture: new FrameTexture(this.passes.gpu),
    }
  }
}

const secondOf = (medium: Medium): number => ('second' in medium ? medium.second : 0)
