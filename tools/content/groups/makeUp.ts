/*
 * Makes the tile pictures for the make-up looks and the JSON list that names them. One table of
 * areas drives both: the position of a name gives the number of its look, of its picture and of
 * its card, so these agree as long as they are all counted from that table. For a tile, the studio
 * photo of a model is opened and its face measured, the look is applied, and a square around one
 * landmark is cut out and scaled. The photo and the face are kept for later tiles. Drawing starts
 * when the `make` of an exported task is called.
 */
import { openPicture, toPixels } from '@server/generator/pixels/picture'
import sharp from 'sharp'
import { FaceFrame, isMeasured, type MeasuredFace } from '@/engine/vision/face/geometry'
import { type MakeUpArea, madeUp } from '@/engine/vision/face/makeUp'
import { openVisionModels } from '@/engine/vision/models'
import { visionFilesIn } from '@/engine/vision/nodeFiles'
import type { Pixels } from '@/platform/codec'
import { sectionsOf, texts, updatedAt, writeJson } from '../catalogue'
import { type Model, photoFile } from '../people'
import type { Task } from '../task'

const root = 'packages/gui_editor/assets/makeup/'
const side = 160

interface Area {
  title: string
  /** What a tile shows: a landmark in its middle, and its width as a share of the face's. */
  view: readonly [landmark: number, width: number]
  /** Tiles are small: what is soft on a face is stronger there. */
  strength?: number
  /** In the order of the looks. */
  names: readonly string[]
}

/**
 * `as const` keeps this a pair; widened to `number[]` it would no longer fit `view`.
 */
const eye = [159, 0.38] as const
const cheek = [50, 0.72] as const

/**
 * The keys serve as folder names and as the key of the look too. A name added at the end brings
 * one more tile and card, while one put in between moves every later name to another look number.
 */
const areas: Readonly<Record<MakeUpArea, Area>> = {
  sets: {
    title: 'Full Looks|Komplette Looks|Looks complets|Looks completos|Look completi|Looks completos',
    view: [5, 1.2],
    names: ['Fresh', 'Peach', 'Classic', 'Smoky', 'Dewy', 'Sunset', 'Evening', 'Orchid'],
  },
  blush: {
    title: 'Blush|Rouge|Blush|Rubor|Blush|Blush',
    view: cheek,
    strength: 1.7,
    names: ['Rose', 'Peach', 'Berry', 'Terracotta', 'Plum', 'Sun-Kissed', 'Orchid', 'Brick'],
  },
  contour: {
    title: 'Contour|Kontur|Contour|Contorno|Contouring|Contorno',
    view: cheek,
    strength: 1.7,
    names: ['Soft', 'Defined', 'Sculpted', 'Nose', 'Jaw', 'Bronze', 'Full', 'Warm'],
  },
  highlight: {
    title: 'Highlight|Highlighter|Enlumineur|Iluminador|Illuminante|Iluminador',
    view: cheek,
    strength: 1.7,
    names: ['Pearl', 'Champagne', 'Glass', 'Gold', 'Honey', 'Rose', 'Ice', 'Spotlight'],
  },
  eyeliner: {
    title: 'Eyeliner',
    view: eye,
    names: ['Fine', 'Brown', 'Wing', 'Cat Eye', 'Framed', 'Smudged', 'Cobalt', 'Emerald'],
  },
  eyelashes: {
    title: 'Lashes|Wimpern|Cils|Pestañas|Ciglia|Cílios',
    view: eye,
    names: ['Natural', 'Lifted', 'Flared', 'Full', 'Dramatic', 'Doll', 'Wispy', 'Brown'],
  },
  eyeShadow: {
    title: 'Eye Shadow|Lidschatten|Fard à paupières|Sombra|Ombretto|Sombra',
    view: eye,
    strength: 1.5,
    names: ['Nude', 'Rose', 'Gold', 'Smoky', 'Cocoa', 'Violet', 'Forest', 'Ocean'],
  },
  eyebrows: {
    title: 'Brows|Brauen|Sourcils|Cejas|Sopracciglia|Sobrancelhas',
    view: [52, 0.4],
    strength: 1.5,
    names: ['Natural', 'Dark', 'Powder', 'Blond', 'Bold', 'Auburn', 'Ash', 'Black'],
  },
  lips: {
    title: 'Lips|Lippen|Lèvres|Labios|Labbra|Lábios',
    view: [13, 0.62],
    names: [
      ...['Nude', 'Rose', 'Pink Gloss', 'Red', 'Cherry', 'Burgundy'],
      ...['Coral', 'Magenta', 'Lined', 'Stain', 'Cinnamon', 'Plum'],
    ],
  },
}

/** Looks have to suit everybody: their tiles take turns. Fine differences show best on skin that is neither pale nor dark. */
const models: readonly Model[] = ['leyla', 'samira', 'ella', 'anjali']
/**
 * Taken for the areas whose `strength` is above 1, such as blush and eyebrows.
 */
const middle: readonly Model[] = ['nora', 'zoe']
const vision = openVisionModels(visionFilesIn('public'))
/**
 * Holds promises, not results, so that tiles drawn at the same time share one measurement instead
 * of each starting their own.
 */
const sitters = new Map<Model, Promise<{ picture: Pixels; face: MeasuredFace }>>()

async function photographed(model: Model) {
  const picture = toPixels(await openPicture(photoFile(model, 'studio')))
  const [face] = await vision.findFaces(picture)
  // An empty result leaves `face` undefined, and a face without measurements is of no use to
  // `FaceFrame`, so both stop here with the model's name.
  if (!face || !isMeasured(face)) throw new Error(`${model} shows no face`)
  return { picture, face }
}

/**
 * There is no `await` between looking up and storing, so a second call cannot slip in and measure
 * again. A promise that fails stays in the map too: later tiles of that model then fail with the
 * same error.
 */
function sitter(model: Model) {
  const known = sitters.get(model) ?? photographed(model)
  sitters.set(model, known)
  return known
}

async function drawTile(area: MakeUpArea, index: number, path: string): Promise<void> {
  const { view, strength = 1 } = areas[area]
  const who = strength > 1 ? middle : models
  // The remainder makes the models take turns: tile 6 of the lips has index 5, and 5 % 4 = 1 gives
  // samira; for blush 5 % 2 = 1 gives zoe.
  const { picture, face } = await sitter(who[index % who.length]!)
  // Looks count from 1 and the index from 0, in step with the file names.
  const look = { [area]: { look: index + 1, strength } }
  const { data, width, height } = await madeUp(picture, face, look, async () => {})
  const frame = new FaceFrame(face.landmarks)
  const [landmark, share] = view
  const { x, y } = frame.at(landmark)
  // With a face 400 pixels wide, the lips' 0.62 gives 248. A landmark at x = 500 then puts the
  // left edge at 500 - 124 = 376.
  const size = Math.round(frame.width * share)
  // Raw pixels have no header, so sharp must be told their size and channels. It takes whole
  // numbers for the cut and refuses one that reaches beyond the picture, so the photo needs room
  // around the landmark.
  await sharp(data, { raw: { width, height, channels: 4 } })
    .extract({ left: Math.round(x - size / 2), top: Math.round(y - size / 2), width: size, height: size })
    .removeAlpha()
    .resize(side)
    .webp({ quality: 66, effort: 6 })
    .toFile(path)
}

/** Tiles of all make-up looks, each drawn on a face, and the list of them. */
export const makeUp: readonly Task[] = [
  {
    path: `${root}config.json`,
    make: async (path) => {
      const sections = Object.entries(areas).map(([area, { title, names }]) => {
        // The area in brackets keeps equal names apart: Rose occurs in blush, highlight, eye
        // shadow and lips.
        const cards = names.map((name, index) => [`${area}/${index + 1}.webp`, { name: texts(`${name} (${area})`) }])
        return [area, { title, cards: Object.fromEntries(cards) }]
      })
      writeJson(path, { updatedAt, ...sectionsOf(Object.fromEntries(sections)) })
    },
  },
  ...Object.entries(areas).flatMap(([area, { names }]) =>
    names.map((_name, index): Task => {
      const path = `${root}${area}/${index + 1}.webp`
      // `Object.entries` gives its keys as plain strings, hence the cast.
      return { path, make: (file) => drawTile(area as MakeUpArea, index, file) }
    }),
  ),
]
