/*
 * Keeps one photo, its effects and its settings on the GPU and draws them together on request. The
 * setters store values or upload layers without drawing; `process` then plans one frame, in which
 * `#draw` runs the passes in a fixed order: effects, tune, blur, bending. Layers and tables live
 * in GPU memory that this class must free itself, so whatever replaces one also releases the old
 * one.
 */
import { Gpu, type Layer } from '@/engine/gpu/gpu'
import { kernelText } from '@/engine/gpu/kernelText'
import type { Moves } from '@/engine/gpu/moves'
import { type Apart, type BokehShape, Passes, type Tune } from '@/engine/gpu/passes'
import { maskPixels } from '@/engine/pixels'
import { bokehShapes } from '@/engine/vision/codes'
import type { Pixels } from '@/platform/codec'

/** Sharp on every phone, and quick to draw anew at each move of a finger. */
const mostPixels = 2_000_000

interface Effect {
  readonly text: string
  intensity: number
  table?: WebGLTexture
}

/** One photo with everything that a person tries on it. Lives in a worker of its own. */
export class StillStage {
  readonly #gpu: Gpu
  readonly #passes: Passes
  /**
   * Effects are drawn in the order in which they were added.
   */
  readonly #effects = new Map<string, Effect>()
  #source: Layer | null = null
  #mask: Layer | null = null
  #moves: Layer | null = null
  #apart: Awaited<ReturnType<Passes['uploadApart']>> | null = null
  #tune: Tune = {}
  #bokeh = { shape: 'circle' as BokehShape, radius: 0, intensity: 0 }
  #drawing = false

  constructor(canvas: OffscreenCanvas) {
    this.#gpu = new Gpu(canvas)
    this.#passes = new Passes(this.#gpu)
  }

  async setSource(image: ImageBitmap | Pixels): Promise<void> {
    // The old photo stays until the new one is uploaded, so a frame drawn in between still has a
    // picture.
    const old = this.#source
    this.#source = await this.#upload(image)
    if (old) this.#gpu.release(old)
  }

  addEffect(shader: string, name: string, hook?: string): void {
    // Removing first frees the old table and moves a name that is added again to the end of the
    // order.
    this.#removeEffect(name)
    this.#effects.set(name, { text: kernelText(shader, hook), intensity: 1 })
  }

  setEffectLut(name: string, lut: Float32Array, size: number): void {
    const effect = this.#effects.get(name)
    // A table for a name that was not added is ignored.
    if (!effect) return
    if (effect.table) this.#gpu.gl.deleteTexture(effect.table)
    effect.table = this.#gpu.uploadTable(lut, size)
  }

  configureEffect(name: string, { intensity }: { intensity: number }): void {
    const effect = this.#effects.get(name)
    if (effect) effect.intensity = intensity
  }

  clearEffects(): void {
    for (const name of [...this.#effects.keys()]) this.#removeEffect(name)
  }

  setTune(tune: Tune): void {
    this.#tune = tune
  }

  setBokeh({ shape, radius, intensity }: { shape: number; radius: number; intensity: number }): void {
    this.#bokeh = { shape: bokehShapes[shape] ?? 'circle', radius, intensity }
  }

  async setBokehMaskPng(mask: Uint8Array<ArrayBuffer>): Promise<void> {
    const marked = await maskPixels(new Blob([mask]))
    if (this.#mask) this.#gpu.release(this.#mask)
    this.#mask = await this.#upload(marked)
  }

  removeBokeh(): void {
    // Radius 0 turns the blur off, so a mask set later blurs nothing until `setBokeh` gives a
    // radius again.
    this.#bokeh = { ...this.#bokeh, radius: 0 }
    if (this.#mask) this.#gpu.release(this.#mask)
    this.#mask = null
  }

  setMoves(moves: Moves | null): void {
    if (this.#moves) this.#gpu.release(this.#moves)
    this.#moves = moves && this.#gpu.uploadGrid(moves.values, moves.columns, moves.rows)
  }

  async setApart(apart: Apart | null): Promise<void> {
    const layers = apart && (await this.#passes.uploadApart(apart))
    if (this.#apart) this.#passes.releaseApart(this.#apart)
    this.#apart = layers
  }

  /** Draws with the next frame, once for however many calls came until then. */
  process(): void {
    if (this.#drawing) return
    this.#drawing = true
    requestAnimationFrame(() => {
      // Cleared before drawing, so that an error in `#draw` does not block all later frames.
      this.#drawing = false
      this.#draw()
    })
  }

  #draw(): void {
    const source = this.#source
    if (!source) return
    let layer = source
    // Effects at strength 0 cost no pass. The others get the mask as `people`, even while the blur
    // is off.
    for (const { text, ...values } of this.#effects.values())
      if (values.intensity > 0) layer = this.#passes.kernel(layer, source, text, { ...values, people: this.#mask })
    layer = this.#passes.tune(layer, source, this.#tune)
    if (this.#mask && this.#bokeh.radius > 0) layer = this.#passes.bokeh(layer, source, this.#mask, this.#bokeh)
    // Bending comes last, so the mask meets the picture while it is still straight.
    if (this.#moves) layer = this.#passes.warp(layer, source, this.#moves, undefined, this.#apart)
    this.#gpu.show(layer)
    // With no pass at work the layer is the photo itself, which the next frame needs again.
    if (layer !== source) this.#gpu.release(layer)
  }

  #removeEffect(name: string): void {
    const { table } = this.#effects.get(name) ?? {}
    if (table) this.#gpu.gl.deleteTexture(table)
    this.#effects.delete(name)
  }

  async #upload(image: ImageBitmap | Pixels): Promise<Layer> {
    const picture = 'data' in image ? new ImageData(image.data as ImageDataArray, image.width) : image
    // Large pictures shrink to about two million pixels and small ones keep their size: 4000 ×
    // 3000 gives a scale of 0.408 and becomes 1633 × 1225.
    const scale = Math.min(1, Math.sqrt(mostPixels / (image.width * image.height)))
    const bitmap = await createImageBitmap(picture, {
      premultiplyAlpha: 'premultiply',
      ...(scale < 1 && {
        resizeWidth: Math.max(1, Math.round(image.width * scale)),
        resizeHeight: Math.max(1, Math.round(image.height * scale)),
        resizeQuality: 'high',
      }),
    })
    const layer = this.#gpu.upload(bitmap)
    bitmap.close()
    return layer
  }
}
