import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { type Colours, coloursOf } from '@server/generator/characters/colours'
import { type Features, featuresOf, turnIn } from '@server/generator/characters/fitted'
import { isCrowded, type OwnHair, ownHairOf } from '@server/generator/characters/ownHair'
import { creasesOf } from '@server/generator/faces/ages/creases'
import {
  type Appearance,
  appearanceOf,
  type HeadWear,
  headWearOf,
  straightnessOf,
} from '@server/generator/faces/appearance'
import { withoutFrame } from '@server/generator/faces/bareEyes'
import { faceAt, noFace } from '@server/generator/faces/chosen'
import { type HairMask, hairMask } from '@server/generator/faces/hairMask'
import { type HairOnHead, hairOnHead } from '@server/generator/faces/hairOnHead'
import { type Impression, impressionOf } from '@server/generator/faces/impression'
import { measuredWith, type SeenFace } from '@server/generator/faces/measured'
import { Findings, Memories } from '@server/generator/faces/memory'
import { headsBeyond } from '@server/generator/faces/neighbours'
import { type OwnBeard, ownBeard } from '@server/generator/faces/ownBeard'
import { type LooseParts, partsFrom, partsLook, type SeenParts, withLooseHair } from '@server/generator/faces/seenParts'
import { peopleSeen } from '@server/generator/faces/seenPeople'
import {
  type FaceStudy,
  faceStudy,
  headsIn,
  isOnHead,
  mainFace,
  type Study,
  studied,
  turnOf,
} from '@server/generator/faces/study'
import { type BehindHair, behindHair } from '@server/generator/hair/behind'
import { headOf } from '@server/generator/hair/head'
import {
  copyOf,
  cropped,
  openPicture,
  type Picture,
  planesOf,
  resized,
  toPixels,
  type Values,
  within,
} from '@server/generator/pixels/picture'
import { blurred, combine, luminanceOf, merged, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { type CutOut, cutOut, type Sitter } from '@server/generator/portraits/sitter'
import type { Turn } from '@server/generator/render/vector'
import { enlargedPortrait } from '@server/generator/repair/enhance'
import type { Edited } from '@server/generator/workshop'
import type { MeasuredFace } from '@/engine/vision/face/geometry'
import type { Box } from '@/engine/vision/seen'
import type { Pixels } from '@/platform/codec'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/*
 * What a photo shows of a person. Everybody who changes or draws people asks here:
 *
 *   const person = await personIn(file)                       // the largest face of a photo, or the tapped one
 *   const { hair, skinColour } = await person.parts()         // each thing is worked out when somebody asks first
 *   const { picture } = await closeUp(photo, tap, 'bust', async (person) => ({ picture: … }))  // and back into the photo
 *
 * The next job with the same photo finds it all still there. Whoever has a study of a whole picture asks
 * `personOf(study, face)` for the same things; these last as long as the job. Within a job planes are shared: copy what
 * you change.
 */

/** How far a picture of a person reaches from the middle of the face, in shares of its size, and how large it gets. */
const frames = {
  bust: { beside: 1.8, above: 1.6, below: 2.5, faceSize: 420 },
  /** The head with room for a hat. */
  hat: { beside: 2.1, above: 2.2, below: 2, faceSize: 360 },
  /** A bust with all of the hair. */
  mane: { beside: 2.1, above: 2, below: 3.5, faceSize: 240, mostSize: 310 },
  /** With the longest hair, and clothes. */
  figure: { beside: 2.2, above: 2, below: 3.6, faceSize: 300 },
  /** Only the face changes, as sharply as the photo shows it. */
  head: { beside: 1.2, above: 1.3, below: 1.5, faceSize: 420, mostSize: 640 },
}
export type Frame = keyof typeof frames

/** Enlarging more gives no face back that was never there; but what is smaller than this gets blocks and steps. */
const mostEnlarged = 3
const leastSize = 240

/** Of smaller faces nothing is left that anybody would know again. */
const smallestFace = 40

/** Faces are looked for in a photo of at most this many pixels on the longer side. */
const searchSide = 1600

/** What is kept between the jobs of one process, in bytes. */
const memories = new Memories(450_000_000)

export class KnownPerson {
  /** The person's part of the photo, or the whole picture that they were asked for in. */
  readonly study: Study
  readonly face: FaceStudy
  /** From ear to ear in the photo itself, in pixels. */
  readonly photoSize: number
  readonly #findings: Findings

  constructor(study: Study, face: FaceStudy, findings: Findings, photoSize = face.size) {
    this.study = study
    this.face = face
    this.photoSize = photoSize
    this.#findings = findings
  }

  /** 0 seen from the front, 0.5 and −0.5 where one cheek is hidden. */
  get turn(): number {
    return turnOf(this.face)
  }

  /** As the photo shows them: a beard is part of the skin. */
  parts(): Promise<SeenParts> {
    return this.#findings.get('parts', async () => partsFrom(this.study, this.face, await this.#look()))
  }

  /** The same with each loose end of the hair, which takes longer: for whoever changes the hair. */
  looseParts(): Promise<LooseParts> {
    return this.#findings.get('looseParts', async () =>
      withLooseHair(this.study, this.face, await this.#look(), await this.parts()),
    )
  }

  #look() {
    return this.#findings.get('look', () => partsLook(this.study, this.face))
  }

  /** The face as the editor's tools want it. */
  async measured(): Promise<MeasuredFace> {
    const seen = await this.#findings.get('seen', async (): Promise<SeenFace> => {
      const { face, things } = await peopleSeen(this.study)
      return { face, things }
    })
    return measuredWith(this.study, this.face, seen)
  }

  /** The parts without the beard; glasses and hat. */
  appearance(): Promise<Appearance> {
    return this.#findings.get('appearance', async () =>
      appearanceOf(this.study, this.face, await this.parts(), await this.beard(), await this.headWear()),
    )
  }

  /** Glasses and hat alone, which take a fraction of the time. */
  headWear(): Promise<HeadWear> {
    return this.#findings.get('headWear', async () => headWearOf(this.study, this.face, await this.parts()))
  }

  /** What grows on the lower face, if anything, and the bare skin there in the light that falls on it. */
  beard(): Promise<OwnBeard> {
    return this.#findings.get('beard', async () => ownBeard(this.study, this.face, await this.parts()))
  }

  /** The same picture as if they wore no glasses. */
  withoutGlasses(): Promise<Picture> {
    return this.#findings.get('withoutGlasses', async () => {
      const looks = await this.appearance()
      return looks.eyeWear ? withoutFrame(this.study, this.face, looks.eyeWear, looks) : this.study.picture
    })
  }

  /** What a stranger would guess. */
  impression(): Promise<Impression> {
    return this.#findings.get('impression', () => impressionOf(this.study, this.face))
  }

  /** A full beard settles what the face alone leaves open. */
  async isMan(): Promise<boolean> {
    const { male, age } = await this.impression()
    // Faces grow alike with the years: old women are often taken for men, and old men hardly ever are in doubt.
    if (age > 60 && male < 0.95) return (await this.beard()).cover > 0.2
    // In doubt a smooth chin is a woman's.
    if (male > 0.7 || male < 0.2) return male > 0.7
    return (await this.beard()).cover > (male > 0.45 ? 0.07 : 0.4)
  }

  /** Where hair, beard and brows grow. */
  hair(): Promise<HairMask> {
    return this.#findings.get('hair', async () =>
      hairMask(this.study, this.face, await this.looseParts(), (await this.isMan()) ? await this.beard() : null),
    )
  }

  /** The same hair without the beard: how much of each pixel it is, its own colour there, and the light on it. */
  hairOnHead(): Promise<HairOnHead> {
    return this.#findings.get('hairOnHead', async () => {
      const { hat } = await this.headWear()
      return hairOnHead(this.study, this.face, await this.looseParts(), await this.hair(), hat?.mask)
    })
  }

  /** Where this skin creases, at whatever age. */
  creases(): Promise<Values> {
    return this.#findings.get('creases', async () =>
      creasesOf(this.study, this.face, (await this.looseParts()).allSkin),
    )
  }

  /** Shoulders and place behind the hair, for whoever cuts it. */
  behindHair(): Promise<BehindHair> {
    return this.#findings.get('behindHair', async () =>
      behindHair(headOf(this.study, this.face, await this.looseParts()), this.study.person),
    )
  }

  /** In white light, whatever lamp the photo was taken in. */
  colours(): Promise<Colours> {
    return this.#findings.get('colours', async () =>
      coloursOf(this.study, this.face, await this.appearance(), await this.impression(), await this.isMan()),
    )
  }

  /** How the face differs from the plain one, seen from the front. */
  features(): Features {
    return featuresOf(this.face.landmarks)
  }

  /** How the head is turned, in degrees. */
  headTurn(): Turn {
    return turnIn(this.face.landmarks)
  }

  /** Hair and hat as a sculptor would copy them; null where they can't be told from a neighbour's. */
  ownHair(): Promise<OwnHair | null> {
    return this.#findings.get('ownHair', async () => {
      const looks = await this.appearance()
      const { skin, allSkin, skinColour, hairColour, hat, things } = looks
      const { hair, beard } = await this.hair()
      // Large curls fill a close portrait by themselves.
      const isWide = straightnessOf(this.study, this.face, hair) < 0.5
      if (!isWide && isCrowded(hair, this.study.picture.width, this.face)) return null
      const head = beard ? combine(hair, beard, (value, hairs) => value * (1 - hairs)) : hair
      const { picture, person } = this.study
      const near = blurred(head, picture.width, picture.height, this.face.size * 0.14)
      const { red, green, blue } = picture
      const unlike = (at: number) =>
        Math.hypot(red[at]! - hairColour[0], green[at]! - hairColour[1], blue[at]! - hairColour[2])
      // Without a hat, what lies on the hair is a clip or a lock that looks like one. What else is no skin is hair that
      // was missed: thin and near the rest, or of the same colour.
      const missed = (at: number) =>
        isOnHead(this.face, at % picture.width, Math.floor(at / picture.width))
          ? smoothStep(person[at]! - allSkin[at]!, 0.6, 0.9) *
            Math.max(smoothStep(near[at]!, 0.06, 0.2), smoothStep(unlike(at), 0.2, 0.12))
          : 0
      const asHair = (at: number) => Math.max(things[at]!, missed(at))
      const seen = {
        hair: hat ? head : head.map((value, at) => Math.max(value, this.#isAboveBrows(at) ? asHair(at) : 0)),
        ...{ skin, skinColour },
        hat: hat?.mask,
        neighbours: this.study.faces.filter((other) => other !== this.face),
      }
      return ownHairOf(picture, seen, this.face.landmarks)
    })
  }

  #isAboveBrows(at: number): boolean {
    const { width } = this.study.picture
    const { size, down } = this.face
    const brows = this.face.at(9)
    return ((at % width) - brows.x) * down.x + (Math.floor(at / width) - brows.y) * down.y < -0.2 * size
  }

  /** Cut out with every hair, in natural colours: ready to stand in any scene. */
  async cutOut(): Promise<Sitter> {
    const looks = await this.appearance()
    const cut = await this.#findings.get<CutOut>('cutOut', () => cutOut(this.study, this.face, looks))
    return {
      ...cut,
      ...{ face: this.face, skin: looks.allSkin },
      hair: looks.beard ? merged(looks.hair, looks.beard.hairs) : looks.hair,
      wears: { glasses: looks.eyeWear !== null, hat: looks.hat !== null },
    }
  }
}

/** What steps of one job found out about a face; it stays good for as long as nothing in the picture moves. */
const known = new WeakMap<FaceStudy, Findings>()

export function personOf(study: Study, face: FaceStudy): KnownPerson {
  const findings = known.get(face) ?? new Findings()
  known.set(face, findings)
  return new KnownPerson(study, face, findings)
}

/** The face at a point, in shares of the photo, or else the largest one; a photo without any ends the job. */
export async function personIn(photo: string | Picture, point?: Point, frame: Frame = 'bust'): Promise<KnownPerson> {
  return (await placedPerson(photo, point, frame)).person
}

/**
 * Makes a look on one person's part of the photo and puts it back; all that does not change keeps the photo's own detail.
 * Where others were changed before, `onto` is the photo as it has become; `most` is told to `laidBack`.
 */
export async function closeUp<Made extends Edited>(
  photo: Picture,
  point: Point | undefined,
  frame: Frame,
  make: (person: KnownPerson) => Promise<Made>,
  onto = photo,
  most?: number,
): Promise<Made> {
  const { person, box } = await placedPerson(photo, point, frame)
  const made = await make(person)
  return { ...made, picture: laidBack(onto, box, person.study.picture, person.face, made.picture, most, made.inPlace) }
}

/** A head cut out of its photo in all its detail, for the editor's own tools; `onto` is the photo as it has become. */
async function sharpHead(
  photo: Picture,
  point?: Point,
  onto = photo,
): Promise<{ part: Pixels; face: MeasuredFace; box: Box }> {
  const { person, box } = await placedPerson(photo, point, 'head')
  const scale = box.width / person.study.picture.width
  const { surface, ...face } = await person.measured()
  return {
    box,
    part: toPixels(cropped({ ...onto, alpha: undefined }, box.x, box.y, box.width, box.height)),
    face: {
      ...face,
      landmarks: face.landmarks.map((value) => value * scale),
      box: scaledBox(face.box, scale),
      surface: surface && {
        bareAt: (x, y) => surface.bareAt(x / scale, y / scale),
        wornAt: (x, y) => surface.wornAt(x / scale, y / scale),
      },
    },
  }
}

/** Lets one of these tools paint on a face. */
export async function paintedOn(
  photo: Picture,
  point: Point | undefined,
  paint: (part: Pixels, face: MeasuredFace) => Promise<Pixels>,
  onto = photo,
): Promise<Picture> {
  const { part: before, face, box } = await sharpHead(photo, point, onto)
  const { data } = await paint(before, face)
  const result = copyOf(onto)
  // The rest keeps its finer steps.
  for (const [channel, plane] of planesOf(result).entries())
    for (let row = 0, from = channel; row < box.height; row++)
      for (let at = (box.y + row) * onto.width + box.x, end = at + box.width; at < end; at++, from += 4)
        if (data[from] !== before.data[from]) plane[at] = data[from]! / 255
  return result
}

export interface PlacedPerson {
  person: KnownPerson
  /** The part of the photo that the person's picture shows. */
  box: Box
  /** Whether the photo shows nobody else. */
  isAlone: boolean
}

/** For whoever changes the photo itself, in all its detail. */
export async function placedPerson(
  photo: string | Picture,
  point: Point | undefined,
  frame: Frame,
): Promise<PlacedPerson> {
  const { key, open } = await contentOf(photo)
  const size = await new Findings(memories.of(key)).get('heads', async () => {
    const picture = await open()
    const overview = await within(picture, searchSide)
    const { faces, profiles } = await headsIn(overview)
    const scale = picture.width / overview.width
    return {
      ...{ width: picture.width, height: picture.height },
      faces: faces.map(({ landmarks, clear }) => ({ clear, landmarks: landmarks.map((value) => value * scale) })),
      profiles: profiles?.map((box) => scaledBox(box, scale)),
    }
  })
  const heads = { ...size, faces: size.faces.map(({ landmarks, clear }) => faceStudy(landmarks, clear)) }
  const found = point ? faceAt(heads, { x: point.x * size.width, y: point.y * size.height }) : mainFace(heads)
  if (!found || found.size < smallestFace) throw noFace()
  const findings = new Findings(memories.of([key, heads.faces.indexOf(found), frame].join()))
  const close = await findings.get('study', async () => closeStudy(await open(), found, frame))
  const faces = close.faces.map(({ landmarks, clear }) => faceStudy(landmarks, clear))
  const cut = headsBeyond(
    heads.faces.filter((other) => other !== found),
    close,
    faces,
  )
  const profiles = [...(close.profiles ?? []), ...cut]
  const study = { ...close, faces, profiles, light: luminanceOf(close.picture) }
  const face = faces[close.chosen]!
  known.set(face, findings)
  const isAlone = heads.faces.length + (heads.profiles?.length ?? 0) === 1
  return { person: new KnownPerson(study, face, findings, found.size), box: close.box, isAlone }
}

const scaledBox = ({ x, y, width, height }: Box, by: number): Box => ({
  ...{ x: x * by, y: y * by },
  ...{ width: width * by, height: height * by },
})

async function closeStudy(photo: Picture, { centre, size }: FaceStudy, frame: Frame) {
  const { beside, above, below, faceSize, mostSize } = { mostSize: 0, ...frames[frame] }
  const [x, y] = [Math.max(0, Math.round(centre.x - size * beside)), Math.max(0, Math.round(centre.y - size * above))]
  const box = {
    ...{ x, y },
    width: Math.min(photo.width, Math.round(centre.x + size * beside)) - x,
    height: Math.min(photo.height, Math.round(centre.y + size * below)) - y,
  }
  const near = cropped({ ...photo, alpha: undefined }, x, y, box.width, box.height)
  const scale = Math.max(Math.min(mostEnlarged, faceSize / size), Math.min(1, mostSize / size), leastSize / size)
  const picture =
    scale > 1.2
      ? await enlargedPortrait(near, scale)
      : await resized(near, Math.round(near.width * scale), Math.round(near.height * scale))
  const { faces, profiles, person } = await studied(picture)
  const face = faceAt({ faces, profiles }, { x: (centre.x - x) * scale, y: (centre.y - y) * scale })
  if (!face) throw noFace()
  return {
    ...{ box, picture, profiles, person },
    faces: faces.map(({ landmarks, clear }) => ({ landmarks, clear })),
    chosen: faces.indexOf(face),
  }
}

/** For what takes the place of hair: single dark strands of the old one would stay as a small change. */
export const nothingStays = 0.015

/**
 * What changed, on the photo: the more a place changed, the less of its old detail may stay, and none from `most` on. What
 * was `inPlace` keeps it in its new light.
 */
export function laidBack(
  photo: Picture,
  box: Box,
  before: Picture,
  { size }: FaceStudy,
  after: Picture,
  most = 0.12,
  inPlace?: Values,
): Picture {
  const { width, height } = before
  const [olds, news] = [planesOf(before), planesOf(after)]
  // In the dark a small difference is a large one: dark hair on dark cloth would leave its strands there.
  const change = before.red.map((_, at) =>
    olds.reduce((sum, old, channel) => {
      const [one, other] = [old[at]!, news[channel]![at]!]
      return sum + Math.abs(other - one) / (0.75 + 2.25 * Math.min(1, 1.5 * Math.max(one, other)))
    }, 0),
  )
  const inPhoto = (values: Float32Array) =>
    (width > box.width ? reducedValues : stretchedValues)(values, width, height, box.width, box.height)
  const around = blurred(change, width, height, Math.max(1, size * 0.006))
  const kept = inPhoto(around.map((value) => smoothStep(value, most, most / 6)))
  const lines = inPlace && width < box.width ? inPhoto(inPlace) : null
  // What goes on beyond the frame must not end there by a line.
  const fade = 0.35 * size * (box.width / width)
  const inFrame = (from: number, length: number, whole: number) => (at: number) =>
    Math.min(from > 0 ? smoothStep(at, 0, fade) : 1, from + length < whole ? smoothStep(length - 1 - at, 0, fade) : 1)
  const [across, down] = [inFrame(box.x, box.width, photo.width), inFrame(box.y, box.height, photo.height)]
  const planes = planesOf(photo).map((plane, channel) => {
    const [old, made] = [inPhoto(olds[channel]!), inPhoto(news[channel]!)]
    const result = plane.slice()
    for (let row = 0, from = 0; row < box.height; row++) {
      for (let column = 0; column < box.width; column++, from++) {
        const at = (box.y + row) * photo.width + box.x + column
        if (made[from] === old[from]) continue
        const again = lines ? lines[from]! * clamp((made[from]! + 0.05) / (old[from]! + 0.05), 0.2, 1.2) : 0
        const changed = made[from]! + (plane[at]! - old[from]!) * Math.max(kept[from]!, again)
        result[at] = clamp(mix(plane[at]!, changed, Math.min(across(column), down(row))))
      }
    }
    return result
  })
  return { ...photo, red: planes[0]!, green: planes[1]!, blue: planes[2]! }
}

/** What earlier jobs found out about a part of a picture; `part` names it and all that decides what is found. */
export const findingsOn = (picture: Picture, ...part: unknown[]): Findings =>
  new Findings(memories.of(JSON.stringify([hashOf(picture), ...part])))

/** The same photo has the same key, as a file and as a picture. */
async function contentOf(photo: string | Picture): Promise<{ key: string; open: () => Promise<Picture> }> {
  if (typeof photo !== 'string') return { key: hashOf(photo), open: async () => photo }
  const bytes = await readFile(photo)
  const file = createHash('sha1').update(bytes).digest('hex')
  let picture: Promise<Picture> | undefined
  const open = () => {
    picture ??= openPicture(bytes)
    return picture
  }
  // A file that is known need not be opened.
  const key = await new Findings(memories.of(file)).get('picture', async () => hashOf(await open()))
  return { key, open }
}

function hashOf(picture: Picture): string {
  const hash = createHash('sha1').update(`${picture.width}`)
  for (const { buffer, byteOffset, byteLength } of planesOf(picture))
    hash.update(new Uint8Array(buffer, byteOffset, byteLength))
  return hash.digest('hex')
}
