import type { Picture } from '@server/generator/pixels/picture'

/** A scene that is built once and can then be drawn at any moment of its little film; a still is moment 0. */
export interface Stage {
  frame(width: number, height: number, seconds: number): Picture | Promise<Picture>
}

/** What takes long to build and serves every frame, by its name. It is plain data, so a film's threads can share it. */
export type Works = Map<string, unknown>

export function builtOnce<Work>(works: Works, name: string, build: () => Work): Work {
  if (!works.has(name)) works.set(name, build())
  return works.get(name) as Work
}
