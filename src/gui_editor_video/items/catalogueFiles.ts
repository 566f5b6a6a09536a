import { platform } from '@/app/environment'

const video = 'packages/gui_editor_video/assets'
const photo = 'packages/gui_editor/assets'
export const musicFolder = 'assets/music/'

/** Films call the files of the catalogues by these names, each with the folders in which it can lie. */
const folders: { readonly [name: string]: readonly string[] } = {
  'cache/filters/': [`${photo}/filters/`],
  // The effects of photos are offered, too. No two have the same name.
  'cache/effects/': [`${video}/effects/glsl/`, `${photo}/effects/glsl/`],
  'cache/animations/': [`${video}/animations/glsl/`],
  'cache/music/': [musicFolder],
}

/** Whether a sound came with the app. */
export const isMusic = (path: string | undefined): boolean => path?.startsWith(musicFolder) === true

/** What a film calls a file that came with the app; other files keep their path. */
export function storedNameOf(path: string): string {
  for (const [name, places] of Object.entries(folders))
    for (const folder of places) if (path.startsWith(folder)) return name + path.slice(folder.length)
  return path
}

/**
 * Where a file lies that a film names so. Names can have a folder of a phone before them, and a shader the ending that it has
 * there: the same one lies here as GLSL.
 */
export function catalogueFileOf(name: string): string {
  const [, folder = '', stored = ''] = /(?:^|\/)(cache\/[a-z]+\/)([^/]+)$/.exec(name) ?? []
  const isShader = folder !== 'cache/music/' && !stored.endsWith('.cube')
  const file = isShader ? `${stored.split('.')[0]}.glsl` : stored
  // Whatever is no colour table among the filters lies with the effects.
  const [first, ...others] = folders[isShader && folder === 'cache/filters/' ? 'cache/effects/' : folder] ?? []
  if (!first) return name
  return (others.find((place) => platform().files.bundled(place + file)) ?? first) + file
}
