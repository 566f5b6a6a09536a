import type { Preset, Shadow } from '@/engine/film/texts/preset'

const shadow = (opacity: number, soft: number): Shadow => ({
  ...{ c: { k: [0, 0, 0, 1] }, o: { k: opacity }, s: { k: soft }, d: { k: 1 }, a: { k: 90 } },
})
const white = [1, 1, 1, 1]

/** For a text whose own preset cannot be read: it stands there and does not move. */
export const plainPreset: Preset = {
  ...{ w: 1000, h: 250, fr: 60, op: 600 },
  layers: [
    {
      ty: 5,
      ks: {},
      sy: [shadow(75, 30), shadow(75, 12), shadow(50, 4)],
      t: { d: { k: [{ s: { f: 'Lexend', s: 112, fc: white, sc: white, sw: 1.6, ps: [50, 35], sz: [900, 180] } }] } },
    },
  ],
}
