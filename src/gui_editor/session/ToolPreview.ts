import { newestOnly } from '@/app/logging/serialQueue'
import type { LivePhoto } from '@/engine/looks/livePhoto'
import type { Looks } from '@/engine/looks/looks'
import type { EnginePictures } from '@/gui_editor/session/EnginePictures'
import type { Step } from '@/gui_editor/session/editState'
import type { Edit } from '@/gui_editor/session/edits'
import { LiveDrawing } from '@/gui_editor/session/liveDrawing'
import type { Shown, StepPictures } from '@/gui_editor/session/StepPictures'
import type { Value, ValueNotifier } from '@/platform/notifier'

/** What shows of the open tool without being a step. */
export interface Tried {
  readonly edit: Edit
  /** How it is drawn at every frame, where it can be. */
  readonly looks: Looks | null
  /** The picture is as it was: whoever goes on without a confirm keeps and pays nothing. */
  readonly changesNothing?: boolean
}

/** Shows what the open tool tries: at every frame where looks can say it, else as soon as the small copy has it. */
export class ToolPreview {
  /** What the tool has not made yet: a confirm does. */
  tried: Tried | null = null
  readonly #live = new LiveDrawing(() => this.engine.ask((vision) => vision.personMask()))

  constructor(
    readonly pictures: StepPictures,
    readonly engine: EnginePictures,
    readonly shown: ValueNotifier<Shown | null>,
  ) {}

  /** Null while nothing is drawn at every frame. */
  get live(): Value<LivePhoto | null> {
    return this.#live.photo
  }

  /** Null shows the picture as it is. */
  show(tried: Tried | null): void {
    this.tried = tried
    if (this.live.value && (!tried || tried.looks)) this.#live.show(this.#looks)
    else void this.#try(tried)
  }

  readonly #try = newestOnly((tried: Tried | null) =>
    this.engine.inTurn(async () => {
      // The person has gone on meanwhile.
      if (tried !== this.tried || !this.shown.value) return
      const shown = tried
        ? reshaped(this.shown.value, await this.engine.draft(tried.edit))
        : await this.pictures.shownAt(this.pictures.state())
      if (tried === this.tried) this.shown.value = shown
    }),
  )

  get #looks(): Looks {
    return this.tried?.looks ?? {}
  }

  /** Starts drawing on the canvas itself, above this step. */
  drawLive(step: Step): Promise<void> {
    return this.#live.begin(this.pictures.smallOf(step), () => this.#looks)
  }

  endLive(): void {
    this.#live.end()
  }
}

/** Another result in the place of the one that shows. One of another shape tells its size only when it is kept. */
function reshaped(shown: Shown, image: ImageBitmap): Shown {
  const same = image.width === shown.image.width && image.height === shown.image.height
  const { width, height } = same ? shown : image
  return { image, width, height, path: null }
}
