import { useMemo } from 'react'
import { platform } from '@/app/environment'
import { type FeatureKind, featureForConfigName } from '@/app/features'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { useValue } from '@/platform/notifier'
import {
  readProjectConfig,
  readSelectedProject,
  sourcePhotoPath,
  sourceVideoPath,
  watchSelectedProject,
} from '@/projects/projectFolder'

/** The photos or the clip that films are made of. */
export interface FilmProject {
  readonly folder: string
  /** The faces in its photos, as templates name them. */
  readonly imageType: string
  readonly isClip: boolean
  /** The length of its clip; 0 without one. */
  readonly seconds: number
  /** Its photo, or else its clip. */
  readonly source: string | null
}

/** The selected project, as long as it belongs to one of the features. */
export async function readFilmProject(features: readonly FeatureKind[]): Promise<FilmProject | null> {
  const folder = readSelectedProject()
  const config = folder ? await readProjectConfig(folder) : null
  const feature = featureForConfigName(config?.feature)
  if (!folder || !config || !feature || !features.includes(feature)) return null
  const existing = (path: string) => (platform().files.has(path) ? path : null)
  const { imagetype = 'none', inputtype, durationsec } = config
  return {
    folder,
    imageType: imagetype,
    isClip: inputtype === 'video',
    seconds: typeof durationsec === 'number' ? durationsec : 0,
    source: existing(sourcePhotoPath(folder)) ?? existing(sourceVideoPath(folder)),
  }
}

/** The same, followed while it changes; undefined until it is known. */
export function useFilmProject(features: readonly FeatureKind[]): FilmProject | null | undefined {
  const selected = useValue(useMemo(watchSelectedProject, []))
  return useLoaded(() => readFilmProject(features), [], { again: selected })
}
