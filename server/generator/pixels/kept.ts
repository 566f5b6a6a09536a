import type { Values } from '@server/generator/pixels/picture'

/** Every frame of a film lies on the same paper, so the last few textures stay at hand. */
const most = 4
const kept = new Map<string, Values>()

/** `key` has to name everything that decides what `make` answers. The values are shared: nobody may change them. */
export function keptValues(key: string, make: () => Values): Values {
  const values = kept.get(key) ?? make()
  kept.delete(key)
  kept.set(key, values)
  if (kept.size > most) kept.delete(kept.keys().next().value!)
  return values
}
