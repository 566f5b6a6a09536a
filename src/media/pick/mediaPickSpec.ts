import type { JsonObject } from '@/app/json'
import { logWarning } from '@/app/logging/log'
import type { MediaItem } from '@/content/catalogue'

/** What to pick, by the name that content files give it. */
const typeNames = { video: 'video', photo: 'photo', twoPhotos: 'two_photos' } as const
export type MediaInputType = keyof typeof typeNames
const inputTypes = Object.keys(typeNames) as MediaInputType[]

const dialogs = ['two_photos', 'photo_type'] as const

/** What a feature asks a person to pick. */
export interface MediaPickSpec {
  type: MediaInputType
  /** Offers to shorten a video that is longer than `maxSec`. */
  trim: boolean
  maxSec: number
  /** Whether a face must be found in each photo; that face alone is then used. */
  faceDetect: boolean
  /** A question that comes first: for both photos at once, or for how many there are. */
  dialog?: (typeof dialogs)[number]
}

/** The faces that a style or template needs: one, two photos, or none. */
export type FaceMode = 'face1' | 'face2' | 'none'

export const videoPickSpec: MediaPickSpec = { type: 'video', trim: true, maxSec: 10, faceDetect: false }

export const pickSpecFor = (mode: FaceMode): MediaPickSpec => ({
  type: mode === 'face2' ? 'twoPhotos' : 'photo',
  trim: true,
  maxSec: 10,
  faceDetect: mode !== 'none',
})

const needsTwoPhotos = ({ type, dialog }: MediaPickSpec): boolean =>
  type === 'twoPhotos' || (type === 'photo' && dialog === 'two_photos')

export const faceModeOf = (spec: MediaPickSpec): FaceMode =>
  needsTwoPhotos(spec) ? 'face2' : spec.type === 'photo' && spec.faceDetect ? 'face1' : 'none'

const modeOf = (imageType: string | undefined): FaceMode =>
  imageType === 'face2' ? 'face2' : imageType === 'none' ? 'none' : 'face1'

/** What a tile asks for by its own two words, before its settings refine that. */
const tileInputSpecFor = (imageType?: string, inputType?: string): MediaPickSpec =>
  inputType === 'video' ? videoPickSpec : pickSpecFor(modeOf(imageType))

/** What a template asks for. One that says nothing about faces takes any photo. */
export const itemInputSpec = ({ metadata: { imageType = 'none', inputType, input } }: MediaItem): MediaPickSpec =>
  refineInputSpec(input, tileInputSpecFor(imageType, inputType), inputTypes)

/** What an AI video filter asks for: a video unless it says otherwise, never longer than its limit. */
export const aiVideoFilterInputSpec = ({
  metadata: { imageType = 'none', inputType = 'video', input },
}: MediaItem): MediaPickSpec => {
  const start = inputType === 'video' ? videoPickSpec : { ...pickSpecFor(modeOf(imageType)), type: 'photo' as const }
  return refineInputSpec(input, start, ['video', 'photo'], { trimLocked: true })
}

/** What an avatar style asks for. One that says nothing about faces needs one. */
export const avatarCardInputSpec = ({ metadata: { imageType, input } }: MediaItem): MediaPickSpec =>
  refineInputSpec(input, pickSpecFor(modeOf(imageType)), ['photo', 'twoPhotos'])

/** Lays the settings of a content file over a spec. A setting that makes no sense is reported once and left out. */
export function refineInputSpec(
  settings: JsonObject | undefined,
  start: MediaPickSpec,
  allowed: readonly MediaInputType[],
  { trimLocked = false } = {},
): MediaPickSpec {
  if (!settings) return start
  const read = <T>(key: string, old: T, usual: string, usable: (value: unknown) => T | undefined): T => {
    const value = settings[key] ?? undefined
    if (value === undefined) return old
    const next = usable(value)
    if (next === undefined)
      warnOnce(
        `Content input "${key}" has the unusable value ${JSON.stringify(value)}; the card uses ${JSON.stringify(usual)}`,
      )
    return next ?? old
  }
  const flag = (value: unknown) => (typeof value === 'boolean' ? value : undefined)
  const { type, trim, maxSec, faceDetect, dialog } = start
  const seconds = Number.isInteger(maxSec) ? `${maxSec}.0` : `${maxSec}`
  return {
    type: read('type', type, `MediaInputType.${type}`, (value) => allowed.find((one) => typeNames[one] === value)),
    trim: read('trim', trim, `${trim}`, (value) => (trimLocked && value !== true ? undefined : flag(value))),
    maxSec: read('maxSec', maxSec, seconds, (value) => (typeof value === 'number' && value > 0 ? value : undefined)),
    faceDetect: read('faceDetect', faceDetect, `${faceDetect}`, flag),
    dialog: read('dialog', dialog, `${dialog ?? null}`, (value) =>
      allowed.includes('twoPhotos') ? dialogs.find((one) => one === value) : undefined,
    ),
  }
}

const warned = new Set<string>()

/** The same mistake stands on many cards, but one line in the log is enough. */
function warnOnce(text: string): void {
  if (!warned.has(text)) logWarning(text)
  warned.add(text)
}
