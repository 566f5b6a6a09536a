import { PlatformError } from '@/platform/errors'

/** A picture on the graphics card: premultiplied, top row first. */
export interface Layer {
  readonly texture: WebGLTexture
  readonly width: number
  readonly height: number
}

/** A part of a layer in its pixels. */
export interface Box {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

interface Target extends Layer {
  readonly framebuffer: WebGLFramebuffer
}

/** Blurs take many of these, which cost little; making each anew would cost time in every frame. */
const isSmall = ({ width, height }: Layer): boolean => width * height < 200_000

type Uniform = number | readonly number[] | Float32Array | Layer | { readonly table: WebGLTexture }

interface Program {
  readonly program: WebGLProgram
  readonly uniforms: readonly { name: string; type: number; place: WebGLUniformLocation }[]
}

/** One triangle that covers everything. The first row of a canvas is the lowest: there `up` is -1. */
const vertexText = `#version 300 es
uniform float up; out vec2 uv;
void main() {
  uv = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0;
  gl_Position = vec4((uv * 2.0 - 1.0) * vec2(1.0, up), 0.0, 1.0);
}`

/** For shaders that draw from the layer `image` at `uv`. */
export const passFront = `#version 300 es
precision highp float; precision highp sampler2D;
in vec2 uv; out vec4 color; uniform sampler2D image;
`

const softwareNames = /swiftshader|llvmpipe|softpipe|software|basic render/i

/** Phones take the card away from a page that was hidden. Once it is back, `begin` opens it anew: nothing on it is left. */
export function whenCardIsBack(canvas: OffscreenCanvas, begin: () => void): void {
  canvas.addEventListener('webglcontextlost', (event) => {
    // Only then it may come back.
    event.preventDefault()
    // Chromium ends the page when the first picture afterwards is as large as the last one before.
    Object.assign(canvas, { width: 1, height: 1 })
  })
  canvas.addEventListener('webglcontextrestored', async () => {
    for (let frames = 0; frames < 2; frames++) await new Promise(requestAnimationFrame)
    begin()
  })
}

/** Runs shaders over whole pictures. Layers that are given back are used again. */
export class Gpu {
  readonly gl: WebGL2RenderingContext
  /** The card was taken away, and all that was on it. It stays so when the card comes back. */
  isLost = false
  readonly #programs = new Map<string, Program | null>()
  readonly #free: Target[] = []
  #isSlow?: boolean

  constructor(readonly canvas: OffscreenCanvas) {
    const gl = canvas.getContext('webgl2', { antialias: false, depth: false, preserveDrawingBuffer: true })
    if (!gl) throw new PlatformError('unsupported', 'This browser cannot work on pictures with the graphics card')
    this.gl = gl
    canvas.addEventListener('webglcontextlost', () => {
      this.isLost = true
    })
    gl.bindVertexArray(gl.createVertexArray())
  }

  /** The longest side that a layer can have. */
  get longestSide(): number {
    return this.gl.getParameter(this.gl.MAX_TEXTURE_SIZE) as number
  }

  /** Whether the processor does the work of a card. Then each pass and each frame that is handed over whole costs much. */
  get isSlow(): boolean {
    this.#isSlow ??= softwareNames.test(this.#rendererName())
    return this.#isSlow
  }

  #rendererName(): string {
    const { gl } = this
    const names = gl.getExtension('WEBGL_debug_renderer_info')
    return String(gl.getParameter(names ? names.UNMASKED_RENDERER_WEBGL : gl.RENDERER))
  }

  /** The bitmap has to be premultiplied already: the card takes bitmaps as they are. It is written over `old`. */
  upload(image: ImageBitmap | ImageData, old?: Layer): Layer {
    const { gl } = this
    const { width, height } = image
    const texture = old?.texture ?? this.#texture()
    gl.activeTexture(gl.TEXTURE0)
    gl.bindTexture(gl.TEXTURE_2D, texture)
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, gl.RGBA, gl.UNSIGNED_BYTE, image)
    return { texture, width, height }
  }

  /** A colour table with `size` steps for each channel; red changes fastest. */
  uploadTable(values: Float32Array, size: number): WebGLTexture {
    const { gl } = this
    const texture = gl.createTexture()
    gl.activeTexture(gl.TEXTURE0)
    gl.bindTexture(gl.TEXTURE_3D, texture)
    // Eight bits a channel: without a graphics card they are read twice as fast as halves, and nobody sees a difference.
    const data = new Uint8Array(size ** 3 * 4).fill(255)
    for (let at = 0; at < size ** 3; at++)
      for (let channel = 0; channel < 3; channel++) data[at * 4 + channel] = Math.round(values[at * 3 + channel]! * 255)
    gl.texImage3D(gl.TEXTURE_3D, 0, gl.RGBA8, size, size, size, 0, gl.RGBA, gl.UNSIGNED_BYTE, data)
    for (const wrap of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T, gl.TEXTURE_WRAP_R])
      gl.texParameteri(gl.TEXTURE_3D, wrap, gl.CLAMP_TO_EDGE)
    for (const filter of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER])
      gl.texParameteri(gl.TEXTURE_3D, filter, gl.LINEAR)
    return texture
  }

  /** One part of a frame that lies in memory, with one or two bytes for each pixel; an `old` one of this size is written over. */
  uploadPlane(data: Uint8Array, width: number, height: number, old?: Layer, channels: 1 | 2 = 1): Layer {
    const { gl } = this
    const fits = old?.width === width && old.height === height
    if (old && !fits) this.release(old)
    const texture = fits ? old.texture : this.#texture()
    const [inside, format] = channels === 2 ? [gl.RG8, gl.RG] : [gl.R8, gl.RED]
    gl.activeTexture(gl.TEXTURE0)
    gl.bindTexture(gl.TEXTURE_2D, texture)
    gl.pixelStorei(gl.UNPACK_ALIGNMENT, 1)
    if (fits) gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, 0, width, height, format, gl.UNSIGNED_BYTE, data)
    else gl.texImage2D(gl.TEXTURE_2D, 0, inside, width, height, 0, format, gl.UNSIGNED_BYTE, data)
    gl.pixelStorei(gl.UNPACK_ALIGNMENT, 4)
    return { texture, width, height }
  }

  /** A frame as the card takes it: red, green and blue. It is written over `old`. */
  uploadFrame(frame: VideoFrame | OffscreenCanvas, width: number, height: number, old?: Layer): Layer {
    const { gl } = this
    const texture = old?.texture ?? this.#texture()
    gl.activeTexture(gl.TEXTURE0)
    gl.bindTexture(gl.TEXTURE_2D, texture)
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, gl.RGBA, gl.UNSIGNED_BYTE, frame)
    return { texture, width, height }
  }

  /**
   * Prepares an uploaded layer to be drawn much smaller: between its pixels lie others that would be left out, and what
   * moves would shimmer. `halvings` is how often it can be halved without becoming smaller than it is drawn.
   */
  reduce({ texture }: Layer, halvings: number): void {
    const { gl } = this
    gl.activeTexture(gl.TEXTURE0)
    gl.bindTexture(gl.TEXTURE_2D, texture)
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAX_LEVEL, halvings)
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, halvings ? gl.LINEAR_MIPMAP_LINEAR : gl.LINEAR)
    if (halvings) gl.generateMipmap(gl.TEXTURE_2D)
  }

  /** Two numbers for each place of a grid, such as how far it moves. Shaders fetch them one by one. */
  uploadGrid(values: Float32Array, width: number, height: number): Layer {
    const { gl } = this
    const texture = this.#texture()
    for (const filter of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER])
      gl.texParameteri(gl.TEXTURE_2D, filter, gl.NEAREST)
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RG32F, width, height, 0, gl.RG, gl.FLOAT, values)
    return { texture, width, height }
  }

  /** Makes a shader ready before it is needed; false when it is broken. */
  compiles(fragment: string): boolean {
    return this.#program(fragment) !== null
  }

  /** Draws into a layer of its own, or nothing when the shader is broken: whoever drew before stays. */
  draw(fragment: string, uniforms: Readonly<Record<string, Uniform>>, width: number, height: number): Layer | null {
    const program = this.#program(fragment)
    if (!program) return null
    const target = this.#target(Math.max(1, Math.round(width)), Math.max(1, Math.round(height)))
    this.#run(program, uniforms, target)
    return target
  }

  /** A layer of one colour to draw over, premultiplied. */
  blank(width: number, height: number, color: readonly [number, number, number, number]): Layer {
    const { gl } = this
    const target = this.#target(Math.max(1, Math.round(width)), Math.max(1, Math.round(height)))
    gl.bindFramebuffer(gl.FRAMEBUFFER, target.framebuffer)
    gl.clearColor(...color)
    gl.clear(gl.COLOR_BUFFER_BIT)
    return target
  }

  /** Draws over a layer that was drawn, in a box of it, which may reach beyond its edges; `uv` runs from corner to corner. */
  drawOver(layer: Layer, fragment: string, uniforms: Readonly<Record<string, Uniform>>, box: Box): boolean {
    const program = this.#program(fragment)
    if (!program) return false
    const { gl } = this
    gl.enable(gl.BLEND)
    gl.blendFunc(gl.ONE, gl.ONE_MINUS_SRC_ALPHA)
    this.#run(program, uniforms, layer as Target, box)
    gl.disable(gl.BLEND)
    return true
  }

  /** Shows a layer on the canvas. */
  show(image: Layer): void {
    this.showDrawn(`${passFront}void main() { color = texture(image, uv); }`, { image }, image.width, image.height)
  }

  /** Draws on the canvas itself; false when the shader is broken. */
  showDrawn(fragment: string, uniforms: Readonly<Record<string, Uniform>>, width: number, height: number): boolean {
    const program = this.#program(fragment)
    if (!program) return false
    const { canvas } = this
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height })
    this.#run(program, uniforms, null)
    return true
  }

  /** Waits until the card has done all that it was told. */
  settle(): void {
    const { gl } = this
    gl.bindFramebuffer(gl.FRAMEBUFFER, null)
    // A finish() only sends what waits; a pixel can be read when it is there.
    gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4))
  }

  /** The premultiplied colours of a layer that was drawn, written into `data` from `start` on. */
  read(
    layer: Layer,
    data = new Uint8ClampedArray(layer.width * layer.height * 4),
    start = 0,
  ): Uint8ClampedArray<ArrayBuffer> {
    const { gl } = this
    gl.bindFramebuffer(gl.FRAMEBUFFER, (layer as Target).framebuffer)
    const bytes = new Uint8Array(data.buffer, data.byteOffset + start)
    gl.readPixels(0, 0, layer.width, layer.height, gl.RGBA, gl.UNSIGNED_BYTE, bytes)
    // The card tells nobody by itself that its memory was too small or that the system took it away.
    const error = gl.getError()
    if (error !== gl.NO_ERROR || gl.isContextLost())
      throw new PlatformError('failed', `The graphics card could not draw the picture (${error})`)
    return data
  }

  /** Frees the memory of all layers that were given back. */
  clear(): void {
    for (const layer of this.#free.splice(0)) this.#delete(layer)
  }

  /** The layer may be drawn over from now on. One that was uploaded is freed. */
  release(layer: Layer): void {
    if ('framebuffer' in layer) this.#free.push(layer as Target)
    else this.gl.deleteTexture(layer.texture)
  }

  #run(
    { program, uniforms }: Program,
    values: Readonly<Record<string, Uniform>>,
    target: Target | null,
    box: Box = { x: 0, y: 0, width: (target ?? this.canvas).width, height: (target ?? this.canvas).height },
  ): void {
    const { gl } = this
    // biome-ignore lint/correctness/useHookAtTopLevel: no hook, it only sounds like one
    gl.useProgram(program)
    let unit = 0
    for (const { name, type, place } of uniforms) {
      const value = name === 'up' ? (target ? 1 : -1) : values[name]
      if (value === undefined) continue
      if (typeof value === 'object' && ('texture' in value || 'table' in value)) {
        gl.activeTexture(gl.TEXTURE0 + unit)
        if ('table' in value) gl.bindTexture(gl.TEXTURE_3D, value.table)
        else gl.bindTexture(gl.TEXTURE_2D, value.texture)
        gl.uniform1i(place, unit++)
        continue
      }
      const numbers = typeof value === 'number' ? [value] : (value as readonly number[])
      if (type === gl.FLOAT_VEC2) gl.uniform2fv(place, numbers)
      else if (type === gl.FLOAT_VEC3) gl.uniform3fv(place, numbers)
      else if (type === gl.FLOAT_VEC4) gl.uniform4fv(place, numbers)
      else if (type === gl.FLOAT_MAT3) gl.uniformMatrix3fv(place, false, numbers)
      else if (type === gl.INT || type === gl.BOOL) gl.uniform1iv(place, numbers)
      else if (type === gl.INT_VEC2) gl.uniform2iv(place, numbers)
      else gl.uniform1fv(place, numbers)
    }
    gl.bindFramebuffer(gl.FRAMEBUFFER, target?.framebuffer ?? null)
    gl.viewport(box.x, box.y, box.width, box.height)
    gl.drawArrays(gl.TRIANGLES, 0, 3)
  }

  #program(fragment: string): Program | null {
    const known = this.#programs.get(fragment)
    if (known !== undefined) return known
    const { gl } = this
    const program = gl.createProgram()
    for (const [type, text] of [
      [gl.VERTEX_SHADER, vertexText],
      [gl.FRAGMENT_SHADER, fragment],
    ] as const) {
      const shader = gl.createShader(type)!
      gl.shaderSource(shader, text)
      gl.compileShader(shader)
      gl.attachShader(program, shader)
      if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS))
        console.warn(`A shader cannot be used: ${gl.getShaderInfoLog(shader)}`)
    }
    gl.linkProgram(program)
    const linked = gl.getProgramParameter(program, gl.LINK_STATUS) as boolean
    const count = linked ? (gl.getProgramParameter(program, gl.ACTIVE_UNIFORMS) as number) : 0
    const uniforms = Array.from({ length: count }, (_, index) => {
      const { name, type } = gl.getActiveUniform(program, index)!
      return { name: name.replace('[0]', ''), type, place: gl.getUniformLocation(program, name)! }
    })
    const made = linked ? { program, uniforms } : null
    this.#programs.set(fragment, made)
    return made
  }

  #target(width: number, height: number): Target {
    const at = this.#free.findIndex((one) => one.width === width && one.height === height)
    if (at >= 0) return this.#free.splice(at, 1)[0]!
    const { gl } = this
    // Layers of another size are left from an earlier picture.
    this.#keepOnly(8, (layer) => !isSmall(layer))
    this.#keepOnly(32, isSmall)
    const texture = this.#texture()
    gl.texStorage2D(gl.TEXTURE_2D, 1, gl.RGBA8, width, height)
    const framebuffer = gl.createFramebuffer()
    gl.bindFramebuffer(gl.FRAMEBUFFER, framebuffer)
    gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0)
    return { texture, framebuffer, width, height }
  }

  #keepOnly(most: number, kind: (layer: Layer) => boolean): void {
    for (const layer of this.#free.filter(kind).slice(most)) {
      this.#free.splice(this.#free.indexOf(layer), 1)
      this.#delete(layer)
    }
  }

  #delete({ texture, framebuffer }: Target): void {
    this.gl.deleteTexture(texture)
    this.gl.deleteFramebuffer(framebuffer)
  }

  #texture(): WebGLTexture {
    const { gl } = this
    const texture = gl.createTexture()
    gl.activeTexture(gl.TEXTURE0)
    gl.bindTexture(gl.TEXTURE_2D, texture)
    for (const wrap of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T]) gl.texParameteri(gl.TEXTURE_2D, wrap, gl.CLAMP_TO_EDGE)
    for (const filter of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER])
      gl.texParameteri(gl.TEXTURE_2D, filter, gl.LINEAR)
    return texture
  }
}
