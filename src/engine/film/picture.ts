import type { VideoSample } from 'mediabunny'
import type { Gpu, Layer } from '@/engine/gpu/gpu'
import type { Planes } from '@/engine/looks/planes'

/** Something that is ready to be drawn, on the card. */
export interface Picture {
  readonly source: Layer | Planes
  /** As people see it: upright. */
  readonly width: number
  readonly height: number
  /** Phones store films as the sensor saw them, with a note how far to turn them clockwise. */
  readonly rotation: number
  /** How far it reaches out of its place to each side, in shares of that. */
  readonly beyond?: { readonly x: number; readonly y: number }
  /** Of a film's frame: when it begins to show, in seconds of the file. */
  readonly second?: number
}

/** 4:2:0, 4:2:2 or 4:4:4, with 8 bits or with 10 and 12 in two bytes. */
const planar = /^I4(20|22|44)(?:P1([02]))?$/

/** Brings the frames of one clip onto the card. */
export class FrameTexture {
  #of: VideoSample | null = null
  #picture: Picture | null = null
  /** One for all frames: new ones would be 40 MB of garbage a second. */
  #bytes = new Uint8Array()
  /** Some browsers draw bright films black there. */
  #canvasWorks = false

  constructor(readonly gpu: Gpu) {}

  async show(sample: VideoSample): Promise<Picture> {
    if (this.#picture && this.#of === sample) return this.#picture
    const frame = sample.toVideoFrame()
    try {
      const source = await this.#upload(frame)
      const { rotation, displayWidth: width, displayHeight: height } = sample
      this.#of = sample
      this.#picture = { source, width, height, rotation, second: sample.timestamp }
      return this.#picture
    } finally {
      frame.close()
    }
  }

  release(): void {
    for (const layer of this.#layers) this.gpu.release(layer)
    this.#picture = this.#of = null
  }

  get #layers(): readonly Layer[] {
    const source = this.#picture?.source
    if (!source) return []
    return 'planes' in source ? source.planes : [source]
  }

  async #upload(frame: VideoFrame): Promise<Layer | Planes> {
    const { width, height } = frame.visibleRect ?? { width: frame.codedWidth, height: frame.codedHeight }
    const [format, halves, deep] = planar.exec(frame.format ?? '') ?? []
    if (!format || !this.gpu.isSlow) {
      const [layer, ...others] = this.#layers
      for (const other of others) this.gpu.release(other)
      return this.gpu.uploadFrame(this.#screened(frame, width, height), width, height, layer)
    }
    // Handing such a frame over as it is takes a hundred times as long where the processor draws.
    const length = frame.allocationSize()
    if (this.#bytes.length < length) this.#bytes = new Uint8Array(length)
    const places = await frame.copyTo(this.#bytes)
    const channels = deep ? 2 : 1
    const old = this.#layers.length === places.length ? this.#layers : []
    const planes = places.map(({ offset, stride }, at) => {
      const rows = at && halves === '20' ? Math.ceil(height / 2) : height
      return this.gpu.uploadPlane(this.#bytes.subarray(offset), stride / channels, rows, old[at], channels)
    })
    const { matrix, fullRange, transfer } = frame.colorSpace
    return {
      planes: planes as unknown as Planes['planes'],
      ...{ width, height },
      bits: deep ? (deep === '0' ? 10 : 12) : 8,
      colorSpace: { matrix, fullRange, transfer },
    }
  }

  /** Cards cut off the lights of bright films; a 2D canvas presses them together as our shader does. */
  #screened(frame: VideoFrame, width: number, height: number): VideoFrame | OffscreenCanvas {
    const transfer = frame.colorSpace.transfer as string | null
    if (transfer !== 'pq' && transfer !== 'hlg') return frame
    const canvas = new OffscreenCanvas(width, height)
    canvas.getContext('2d')!.drawImage(frame, 0, 0, width, height)
    this.#canvasWorks ||= !isBlack(canvas)
    return this.#canvasWorks ? canvas : frame
  }
}

function isBlack(canvas: OffscreenCanvas): boolean {
  const small = new OffscreenCanvas(8, 8).getContext('2d')!
  small.drawImage(canvas, 0, 0, 8, 8)
  return small.getImageData(0, 0, 8, 8).data.every((value, at) => at % 4 === 3 || value === 0)
}
