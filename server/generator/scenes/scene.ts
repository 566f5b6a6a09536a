import { type DrawnScene, illustratedStage } from '@server/generator/illustrated/illustrate'
import { backdrop } from '@server/generator/people/backdrop'
import { fromHsl, hex, mixed, scaled } from '@server/generator/pixels/colour'
import { type Colour, mapPlanes, type Picture, resized } from '@server/generator/pixels/picture'
import { noiseFrom, pick, randomFrom, seedOf } from '@server/generator/pixels/random'
import { blurred } from '@server/generator/pixels/values'
import { abstractStage } from '@server/generator/scenes/abstract'
import { bloomsStage } from '@server/generator/scenes/blooms'
import { cityStage } from '@server/generator/scenes/city'
import { type Daylight, daylightOf, moonlit, type TimeOfDay, type Weather } from '@server/generator/scenes/daylight'
import type { LandKind } from '@server/generator/scenes/land'
import { landscapeStage } from '@server/generator/scenes/landscape'
import { layersStage } from '@server/generator/scenes/layers'
import { roomStage } from '@server/generator/scenes/room'
import { seaStage } from '@server/generator/scenes/sea'
import { spaceStage } from '@server/generator/scenes/space'
import { builtOnce, type Stage, type Works } from '@server/generator/scenes/stage'
import { type Part, photographed } from '@server/generator/solids/photograph'
import { box, moved } from '@server/generator/solids/shapes'
import { type Subject, subjectParts, subjectSizes } from '@server/generator/solids/subjects'
import { looks, type Place, places, subjects, times, weathers } from '@server/generator/words/vocabulary'
import type { Wish } from '@server/generator/words/wish'

/** Everything a scene is made from; the same words always give the same one. */
export interface ScenePlan {
  place: Place
  daylight: Daylight
  colours: Colour[]
  subjects: Subject[]
  /** The colours that the words give to single subjects. */
  tones: (Colour | undefined)[]
  seed: number
  /** Of all towns this is the one that everybody knows by its tower. */
  paris?: boolean
  /** People stand in front of the scene: what is worth seeing comes to the left of them, or to the right. */
  sightAt?: 'left' | 'right'
  /** Drawn with its people and things instead of being modelled. */
  drawn?: DrawnScene
}

const lands: Partial<Record<Place, LandKind>> = {
  mountains: 'mountains',
  hills: 'hills',
  forest: 'forest',
  desert: 'desert',
  canyon: 'canyon',
  coast: 'coast',
  beach: 'beach',
  moon: 'moon',
  meadow: 'meadow',
  snow: 'snow',
}

/** `usual` is the hour where the words tell none; else it is one that suits the place. */
export function planScene(wish: Wish, variant = 0, usual?: TimeOfDay): ScenePlan {
  const seed = seedOf(wish.text, variant)
  const random = randomFrom(seed)
  // A single star is a thing, the stars are the sky.
  const named = wish.all(subjects).filter((subject) => subject !== 'star' || !/\bstars\b/.test(wish.text))
  const { own: tones, free: colours } = wish.coloursOf(subjects)
  // The moon is a place for those who stand on it; for all others it shines.
  const onMoon = /\b(on|to|over|of) (the )?moon\b|\blunar|\bcrater|\basteroid/.test(wish.text)
  const [first, second] = wish.all(places).filter((found) => found !== 'moon' || onMoon)
  // A snowy forest is a forest; snow only falls where the words let it fall.
  const snowy = first === 'snow' || (second === 'snow' && first !== undefined && lands[first] !== undefined)
  const place =
    ((first === 'snow' && second && lands[second]) || (first === 'coast' && second === 'beach') ? second : first) ??
    (named.length
      ? (named.map(homeOf).find((home) => home !== 'studio') ?? 'studio')
      : pick(random, ['mountains', 'coast', 'meadow', 'sea', 'space', 'skyline'] as const))
  const falling = wish.has('snowing', 'snowfall', 'snowflake', 'blizzard', 'falling')
  const called = wish.find(weathers) ?? 'clear'
  const weather: Weather = called === 'snow' && snowy && !falling ? 'clear' : called
  const neon = wish.find(looks) === 'neon'
  const time: TimeOfDay =
    wish.find(times) ??
    (place === 'studio' ? 'day' : neon || wish.has('moon', 'northern-lights') ? 'night' : undefined) ??
    usual ??
    pick(
      random,
      place === 'city' || place === 'skyline' ? ['dusk', 'night', 'sunset'] : ['day', 'sunset', 'dawn', 'day'],
    )
  const side = (0.16 + random() * 0.34) * (random() < 0.5 ? -1 : 1)
  const tinted = colours[0] && wish.has('sky', 'sunset', 'sunrise', 'clouds', 'light', 'horizon')
  const sky: Colour | undefined =
    neon && place === 'skyline'
      ? [0.85, 0.22, 0.8]
      : tinted && !paintedLands.includes(place)
        ? mixed(colours[0]!, daylightOf(time, weather, 0).middle, 0.55)
        : undefined
  const daylight =
    place === 'moon'
      ? moonlit(side)
      : {
          ...daylightOf(time, weather, side, sky),
          snowy,
          aurora: wish.has('aurora', 'northern-lights', 'polar-lights'),
        }
  const paris = (place === 'city' && wish.has('paris', 'eiffel')) || undefined
  return { place, daylight, colours, subjects: named.slice(0, 3), tones, seed, paris }
}

/** The light that a wish for another sky means: a red or a pink one is an evening's, and without a word for it it is day. */
export function skyFor(wish: Wish): Daylight {
  const [colour] = wish.colours
  const isWarm = colour !== undefined && colour[0] > colour[2] * 1.15 && colour[0] > colour[1] * 1.15
  const isStarry = wish.has('star', 'stars', 'starry', 'moon')
  const isDark = isStarry || (colour !== undefined && Math.max(...colour) < 0.4)
  return planScene(wish, 0, isDark ? 'night' : isWarm ? 'sunset' : 'day').daylight
}

/** A green meadow has green grass; its flowers keep their own colours. */
const isGreen = ([red, green, blue]: Colour): boolean => green > red && green > blue

/** Where a colour means leaves and flowers, not the sky. */
const paintedLands: Place[] = ['meadow', 'hills', 'forest']

/** Where something is at home when the wish names no place. */
function homeOf(subject: Subject): Place {
  const homes: Partial<Record<Subject, Place>> = {
    boat: 'sea',
    lighthouse: 'coast',
    castle: 'mountains',
    house: 'hills',
    balloon: 'hills',
    snowman: 'snow',
    horse: 'meadow',
    unicorn: 'meadow',
    person: 'mountains',
    tree: 'meadow',
    fox: 'forest',
    bird: 'meadow',
    penguin: 'snow',
    fish: 'sea',
  }
  return homes[subject] ?? 'studio'
}

/** `works` keeps what is built; given to another thread together with the plan, it saves building it again. */
export function stageOf(plan: ScenePlan, works: Works = new Map()): Stage {
  const { place, daylight, colours, subjects: named, tones, seed, sightAt } = plan
  if (plan.drawn) return illustratedStage(plan.drawn, works)
  const land = lands[place]
  if (land) {
    return landscapeStage(
      land,
      daylight,
      seed,
      {
        sightAt,
        ground: land === 'canyon' || land === 'desert' ? colours[0] : undefined,
        flowers: land === 'meadow' || land === 'hills' ? colours.find((colour) => !isGreen(colour)) : undefined,
        leaves:
          land !== 'meadow' && colours[0] && (land === 'forest' || land === 'hills')
            ? mixed(colours[0], hex('#55773a'), 0.25)
            : undefined,
        subjects: named.map((subject, index) => ({
          shape: subjectSprite(subject, daylight, tones[index]),
          size: subjectSizes[subject] ?? 8,
          home:
            subject === 'balloon' || subject === 'rocket'
              ? 'air'
              : subject === 'boat' || subject === 'fish'
                ? 'water'
                : 'ground',
        })),
      },
      works,
    )
  }
  if (place === 'studio') return closeStage({ ...plan, subjects: named.length ? named : ['cat'] }, null, works)
  // Between sofas and flowers a thing is seen from close by, on a table or in the grass.
  if (named.length && (place === 'room' || place === 'flowers'))
    return closeStage(plan, openStage(plan, new Map()), works)
  const behind = openStage(plan, works)
  return named.length ? withSubjects(behind, plan, works) : behind
}

function openStage({ place, daylight, colours, seed, paris, sightAt }: ScenePlan, works: Works): Stage {
  switch (place) {
    case 'city':
      return cityStage(daylight, seed, {
        neon: !paris && (daylight.time === 'night' || daylight.time === 'dusk'),
        paris,
        sightAt,
      })
    case 'skyline':
      return cityStage(daylight, seed, { acrossWater: true })
    case 'space':
      return spaceStage(seed, { colour: colours[0] })
    case 'flowers':
      return bloomsStage(seed, colours, daylight.time === 'night', works)
    case 'room':
      return roomStage(daylight, seed, colours, works)
    case 'abstract':
      return abstractStage(seed, colours)
    default:
      return seaStage(daylight, seed)
  }
}

const lightOn = (daylight: Daylight) => {
  const power = { dawn: 1, day: 1.15, sunset: 1.1, dusk: 0.75, night: 0.75 }[daylight.time]
  return {
    key: [daylight.sunSide < 0 ? -0.6 : 0.6, 0.62, 0.58] as const,
    keyColour: daylight.sun.map((value) => value * power) as unknown as Colour,
    fill: daylight.ambient.map((value) => value * 0.78) as unknown as Colour,
    rim: daylight.sun,
  }
}

/** A thing as a cut-out picture in the light of the scene, to be stood into it. */
function subjectSprite(subject: Subject, daylight: Daylight, colour?: Colour): Picture {
  return photographed(
    {
      parts: subjectParts(subject, colour),
      eye: [0, 0.85, 7],
      target: [0, 0.54, 0],
      opening: 1.22 / 7,
      ...lightOn(daylight),
    },
    300,
    360,
  )
}

/** Things in front of a scene that has no ground of its own: they float, swim or stand near the viewer. */
function withSubjects(behind: Stage, { subjects: named, daylight, tones, seed }: ScenePlan, works: Works): Stage {
  const random = randomFrom(seed + 4)
  const standing = builtOnce(works, 'subjects', () =>
    named.map((subject, index) => ({
      picture: subjectSprite(subject, daylight, tones[index]),
      x: named.length === 1 ? (random() < 0.5 ? 0.36 : 0.62) : 0.24 + (index / Math.max(1, named.length - 1)) * 0.5,
      size: 0.42 - named.length * 0.04,
      phase: random() * 6,
    })),
  )
  return {
    frame: async (width, height, seconds) => {
      const picture = await behind.frame(width, height, seconds)
      const unit = Math.min(width, height)
      for (const { picture: shape, x, size, phase } of standing) {
        const tall = Math.round(unit * size * 1.6)
        const wide = Math.round((tall * shape.width) / shape.height)
        const sprite = await resized(shape, wide, tall)
        const rise = Math.sin(seconds * 1.3 + phase) * unit * 0.008
        const [left, top] = [
          Math.round(x * width - wide / 2 + seconds * unit * 0.006),
          Math.round(height * 0.79 - tall + rise),
        ]
        place(picture, sprite, left, top)
      }
      return picture
    },
  }
}

function place(picture: Picture, sprite: Picture, left: number, top: number): void {
  for (let y = Math.max(0, -top); y < sprite.height && y + top < picture.height; y++) {
    for (let x = Math.max(0, -left); x < sprite.width && x + left < picture.width; x++) {
      const from = y * sprite.width + x
      const cover = sprite.alpha![from]!
      if (cover < 0.004) continue
      const at = (y + top) * picture.width + x + left
      picture.red[at]! += (sprite.red[from]! - picture.red[at]!) * cover
      picture.green[at]! += (sprite.green[from]! - picture.green[at]!) * cover
      picture.blue[at]! += (sprite.blue[from]! - picture.blue[at]!) * cover
    }
  }
}

/** Things from close by in soft light: before a studio wall, or before a place that is out of focus. */
function closeStage(
  { place, subjects: named, colours, tones, seed }: ScenePlan,
  behind: Stage | null,
  works: Works,
): Stage {
  const random = randomFrom(seed)
  const hue = random()
  const wall = colours.at(-1) ?? fromHsl(hue, 0.42, 0.66)
  const parts: Part[] = named.flatMap((subject, index) => {
    const shift = (index - (named.length - 1) / 2) * 0.95
    return subjectParts(subject, tones[index]).map((part) => ({
      ...part,
      solid: moved(part.solid, [shift, 0, Math.abs(shift) * -0.25]),
    }))
  })
  if (behind && place === 'room') parts.push(table(seed))
  const grass: Colour = [0.3, 0.42, 0.22]
  const floor =
    behind && place === 'room'
      ? undefined
      : {
          y: 0,
          colour: behind ? grass : mixed(wall, [0.95, 0.92, 0.88], 0.4),
          gloss: behind ? 0 : 0.3,
          fades: behind ? 3 : 9,
        }
  return layersStage(async (width, height) => {
    const scale = Math.min(1, 600 / Math.max(width, height))
    const opening = Math.max(0.4, (0.3 + named.length * 0.14) * (height / width))
    const picture = photographed(
      { parts, floor, eye: [0.5, 1.3, 4.2], target: [0, 0.52, 0], opening },
      Math.round(width * scale),
      Math.round(height * scale),
    )
    return [
      {
        picture: behind ? await outOfFocus(behind, width, height) : backdrop(width, height, wall, seed, 18),
        near: 0,
      },
      { picture: await resized(picture, width, height), near: 0.5 },
    ]
  }, works)
}

/** What will be blurred needs few pixels. */
async function outOfFocus(stage: Stage, width: number, height: number): Promise<Picture> {
  const scale = 256 / Math.max(width, height)
  const small = await stage.frame(Math.round(width * scale), Math.round(height * scale), 0)
  const soft = mapPlanes(small, (plane) => blurred(plane, small.width, small.height, 3.2))
  return resized(soft, width, height)
}

function table(seed: number): Part {
  const grain = noiseFrom(seed)
  const wood = hex('#a8734a')
  return {
    solid: box([0, -0.1, -0.1], [4, 0.1, 1.25], 0.04),
    material: {
      colour: (x, _, z) => scaled(wood, 0.78 + 0.3 * grain(x * 1.6, z * 16) + 0.1 * grain(x * 5, z * 60)),
      gloss: 0.3,
    },
  }
}
