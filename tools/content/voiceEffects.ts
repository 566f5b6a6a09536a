/*
 * Draws the picture tiles for the effects that can be applied to a voice recording. Two tables,
 * one for effects that change a voice and one for those that improve it, lead from an effect's
 * name to a label and a scene, which is a string of shapes joined in painting order, so later ones
 * cover earlier ones. The scenes are built once, when the module loads, from shared colours, the
 * shape helpers and two local ones for bars and a spiral. A caller takes an entry from a table and
 * hands it to `voiceTile`, which sets the scene on the background of that table.
 */
import type { VoiceEffectName } from '@/engine/audio/voiceEffects'
import { box, circle, fill, ground, line, path, times } from './shapes'

/**
 * `clear` is opaque white, not transparent. `soft` is the same white at 0x66 of 0xff, so 40 per
 * cent, and lets the background through; where it overlaps a `clear` shape, as in the chorus
 * scene, it has to come first to stay behind it.
 */
const [clear, soft, light] = ['#ffffff', '#ffffff66', '#ffdf7e']
/**
 * Each bar is centred on y = 48 and stands 11 to the right of the one before, so heights grow up
 * and down alike. With heights 12 and 44 the paths are `M20 42v12` and `M31 26v44`. Six bars from
 * the default 20 end at x = 75; a picture that needs room on its right, as the muffled one does,
 * passes a smaller `from`.
 */
const bars = (heights: readonly number[], colour: string, from = 20) =>
  heights.map((height, at) => path(`M${from + at * 11} ${48 - height / 2}v${height}`, line(colour, 6))).join('')

/**
 * Seventy points joined by straight pieces, short enough to look round. The path needs no
 * separators, as each point begins with its own letter.
 */
const spiral = Array.from({ length: 70 }, (_, at) => {
  // A step of 0.2 radians makes a little more than two turns in 69 steps, while the radius grows
  // from 9 to about 35. The first point lies outside the circle of radius 5 that the phaser scene
  // puts in the middle.
  const [angle, radius] = [at / 5, 9 + at * 0.38]
  // The first index is 0 and gives the `M` that a path must begin with; the others draw on from
  // there. The first two points come out as `M57.0 48.0` and `L57.2 49.9`.
  return `${at ? 'L' : 'M'}${(48 + radius * Math.cos(angle)).toFixed(1)} ${(48 + radius * Math.sin(angle)).toFixed(1)}`
}).join('')

/**
 * Both tables share this shape, and nothing in an entry says which table it is from. Their keys
 * are optional, so a lookup may give undefined and has to be checked before the entry is drawn.
 */
interface Effect {
  readonly name: string
  /**
   * Markup without a background. Its coordinates are laid out around the middle at 48, 48.
   */
  readonly scene: string
}

/** What a recording can become. */
export const voices: { readonly [name in VoiceEffectName]?: Effect } = {
  chipmunk: {
    name: 'Chipmunk',
    scene:
      [30, 66].map((x) => circle(x, 28, 10, fill(clear))).join('') +
      path('M20 50a28 26 0 0 1 56 0q0 26-28 26T20 50z', fill(clear)) +
      [37, 59].map((x) => circle(x, 46, 4, fill('#5b3a8c'))).join('') +
      path('M43 60h10v9H43zM48 60v9', `${fill(light)} stroke="#5b3a8c" stroke-width="2"`),
  },
  deep: {
    name: 'Deep (voice)',
    scene:
      [24, 72].map((x) => circle(x, 30, 11, fill(soft))).join('') +
      circle(48, 50, 30, fill(clear)) +
      [36, 60].map((x) => circle(x, 42, 4, fill('#5b3a8c'))).join('') +
      path('M34 58h28q-3 14-14 14T34 58z', fill('#5b3a8c')),
  },
  robot: {
    name: 'Robot',
    scene:
      path('M48 28V16', line(clear)) +
      circle(48, 14, 5, fill(light)) +
      box(22, 28, 52, 44, `rx="8" ${fill(clear)}`) +
      [37, 59].map((x) => circle(x, 46, 6, fill('#5b3a8c'))).join('') +
      path('M36 61h24', line('#5b3a8c')) +
      path('M14 44v12M82 44v12', line(soft, 6)),
  },
  telephone: {
    name: 'Telephone',
    scene:
      path('M22 26q-2 20 16 36t36 14l6-12-16-10-8 6q-12-6-18-18l6-8-10-16z', fill(clear)) +
      path('M58 22q16 2 18 18M58 34q6 1 7 7', line(light)),
  },
  megaphone: {
    name: 'Megaphone',
    scene:
      path('M22 42h14l32-18v48L36 56H22z', fill(clear)) +
      path('M30 58l4 16h8l-4-14z', fill(soft)) +
      path('M76 36q6 12 0 24', line(light)),
  },
  whisper: {
    name: 'Whisper',
    scene:
      path('M22 50q14-16 26-6 12-10 26 6-12 18-26 18T22 50z', fill(clear)) +
      path('M26 50h44', line('#5b3a8c', 3)) +
      path('M48 26v46', line(light, 11)),
  },
  walkieTalkie: {
    name: 'Walkie-talkie',
    scene:
      path('M36 32V10', line(soft, 6)) +
      box(30, 28, 36, 54, `rx="6" ${fill(clear)}`) +
      box(36, 34, 24, 12, fill(light)) +
      path('M38 56h20M38 64h20M38 72h20', line('#5b3a8c', 3)),
  },
  muffled: {
    name: 'Muffled',
    scene:
      bars([20, 44, 30], soft, 14) +
      times(5, (row) =>
        times(3, (at) => box(46 + at * 18 - (row % 2) * 8, 14 + row * 14, 16, 12, `rx="2" ${fill(clear)}`)),
      ),
  },
  cave: {
    name: 'Cave',
    scene:
      path('M8 84q0-64 40-64t40 64z', fill(clear)) +
      path('M24 84q0-42 24-42t24 42z', fill('#4a2f75')) +
      path('M36 46l4 12 4-15M54 43l3 10 4-6', fill(clear)) +
      circle(48, 74, 5, fill(light)),
  },
  chorus: {
    name: 'Chorus',
    scene:
      [24, 72]
        .map((x) => circle(x, 36, 10, fill(soft)) + path(`M${x - 16} 72a16 18 0 0 1 32 0z`, fill(soft)))
        .join('') +
      circle(48, 40, 13, fill(clear)) +
      path('M26 82a22 24 0 0 1 44 0z', fill(clear)),
  },
  flanger: {
    name: 'Flanger',
    scene: [
      [0, soft],
      [10, clear],
      [20, light],
    ]
      .map(([down, colour]) => path(`M12 ${38 + Number(down)}q12-26 24 0t24 0 24 0`, line(String(colour), 5)))
      .join(''),
  },
  phaser: { name: 'Phaser', scene: path(spiral, line(clear, 5)) + circle(48, 48, 5, fill(light)) },
  tremolo: { name: 'Tremolo', scene: bars([12, 44, 12, 44, 12, 44], clear) },
  loFi: {
    name: 'Lo-fi (voice)',
    scene: path('M14 60h12V44h12V28h12v16h12v20h12V48h10', line(clear, 6)) + box(14, 74, 68, 6, fill(soft)),
  },
  dreamy: {
    name: 'Dreamy (voice)',
    scene:
      path('M22 70a13 13 0 0 1 2-26 20 20 0 0 1 38-4 15 15 0 0 1 10 30z', fill(clear)) +
      path('M72 14l3 7 7 3-7 3-3 7-3-7-7-3 7-3zM26 18l2 5 5 2-5 2-2 5-2-5-5-2 5-2z', fill(light)),
  },
  amRadio: {
    name: 'AM radio',
    scene:
      path('M28 34L66 14', line(soft)) +
      box(14, 34, 68, 44, `rx="7" ${fill(clear)}`) +
      circle(34, 56, 13, fill('#5b3a8c')) +
      path('M56 46h18M56 54h18', line('#5b3a8c', 3)) +
      circle(66, 66, 5, fill(light)),
  },
}

/** What makes a recording better. */
export const mends: { readonly [name in VoiceEffectName]?: Effect } = {
  deesser: {
    name: 'De-esser',
    scene:
      path('M62 32q-4-10-16-10T32 34t16 14 16 14-16 12-18-10', line(clear, 8)) +
      path('M74 20l8-6M78 30h9', line(light)),
  },
  crystalizer: {
    name: 'Crystal clear',
    scene:
      path('M30 24h36l14 18-32 34-32-34z', fill(clear)) +
      path('M16 42h64M38 42l10 34 10-34-10-18z', line('#2b7a78', 2.5)),
  },
  limiter: { name: 'Limiter', scene: path('M12 24h72', line(light)) + bars([28, 36, 36, 24, 36, 30], clear) },
  bassBoost: {
    name: 'Bass boost',
    scene: circle(48, 48, 32, fill(clear)) + circle(48, 48, 23, fill('#2b7a78')) + circle(48, 48, 10, fill(light)),
  },
  trebleBoost: {
    name: 'Treble boost',
    scene:
      path('M48 18a20 20 0 0 1 20 20q0 18 8 26H20q8-8 8-26a20 20 0 0 1 20-20z', fill(clear)) +
      circle(48, 70, 7, fill(light)) +
      path('M14 26q4-8 10-12M82 26q-4-8-10-12', line(soft)),
  },
  normalize: { name: 'Normalize', scene: bars([30, 30, 30, 30, 30, 30], clear) + path('M12 76h72', line(light)) },
  compressor: {
    name: 'Compressor',
    scene: path('M48 10v20M39 22l9 9 9-9M48 86V66M39 74l9-9 9 9', line(light, 5)) + path('M16 48h64', line(clear, 10)),
  },
  noiseGate: {
    name: 'Noise gate',
    scene:
      path('M18 80V34a30 22 0 0 1 60 0v46', line(clear, 6)) +
      path('M33 80V26M48 80V20M63 80V26M18 54h60', line(soft)) +
      circle(55, 60, 4, fill(light)),
  },
}

/**
 * The caller has to say which table the effect is from, since that alone picks the green or the
 * violet background. Some scenes of `mends` draw their dark details in `#2b7a78`, the second
 * colour of their background, so a change of that colour here belongs there too.
 */
export const voiceTile = ({ scene }: Effect, isMend: boolean): string =>
  isMend ? ground('#58c4b2', '#2b7a78', scene) : ground('#b18be8', '#6a43ad', scene)
