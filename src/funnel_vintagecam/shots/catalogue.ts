import { service } from '@/app/environment'
import { isJsonObject } from '@/app/json'
import { logError, logWarning } from '@/app/logging/log'
import { loadContentJson } from '@/content/contentFiles'
import { type CameraId, isCameraId } from '@/engine/looks/camera/cameras'

export type CameraMode = 'photo' | 'video'

/** A camera as people choose it. */
export interface VintageCamLook {
  readonly id: string
  readonly name: string
  /** The file of its film's colours. */
  readonly cube: string
}

export type LookCatalogue = { readonly [mode in CameraMode]: readonly VintageCamLook[] }

const folder = 'packages/funnel_vintagecam/assets/cameras/'

const loading = service((): { catalogue: Promise<LookCatalogue> | null } => ({ catalogue: null }))

/** All cameras, in the order in which they are offered. */
export function loadVintageCameraConfig(): Promise<LookCatalogue> {
  const state = loading()
  state.catalogue ??= loadContentJson(`${folder}config.json`).then(({ photo, video }) => ({
    photo: readLookList(photo, 'photo'),
    video: readLookList(video, 'video'),
  }))
  const { catalogue } = state
  catalogue.catch(() => {
    if (state.catalogue === catalogue) state.catalogue = null
  })
  return catalogue
}

export function readLookList(json: unknown, name: CameraMode): VintageCamLook[] {
  if (!Array.isArray(json)) {
    logError('VintageCam look catalogue could not be read', new TypeError(`"${name}" is missing or is not a list`))
    return []
  }
  return json.filter(isJsonObject).flatMap((entry) => {
    const { id, name: shown, cube } = entry
    if (typeof id === 'string' && typeof shown === 'string' && typeof cube === 'string')
      return [{ id, name: shown, cube }]
    logWarning(`VintageCam look catalogue dropped an incomplete "${name}" entry: ${JSON.stringify(entry)}`)
    return []
  })
}

export const findListEntryById = ({ photo, video }: LookCatalogue, id: string | null): VintageCamLook | null =>
  [...photo, ...video].find((look) => look.id === id) ?? null

/** The chosen camera of a mode, else its first one. */
export const currentModeCamera = (
  catalogue: LookCatalogue,
  mode: CameraMode,
  id: string | null,
): VintageCamLook | null => findListEntryById(catalogue, id) ?? catalogue[mode][0] ?? null

/** What the camera looks like. One that came later may have no picture yet. */
export const cameraBodyImageFor = (id: string): string | null => (isCameraId(id) ? `${folder}${id}.png` : null)

export const colourTableOf = ({ cube }: VintageCamLook): string => `packages/gui_editor/assets/filters/${cube}`

/** Runs over the picture of a tape that was copied too often. */
export const wornTape = {
  camera: 'vhs-wave' satisfies CameraId,
  path: 'packages/gui_editor_video/assets/effects/glsl/tape.glsl',
  strength: 0.7,
}
