import { platform } from '@/app/environment'

const video = 'packages/gui_editor_video/assets'
const photo = 'packages/gui_editor/assets'

/** Films call the files of the catalogues by these names, each with the folders in which it can lie. */
const folders: { readonly [name: string]: readonly string[] } = {
  'cache/filters/': [`${photo}/filters/`],
  // The effects of photos are offered, too. No two have the same name.
  'cache/effects/': [`${video}/effects/glsl/`, `${photo}/effects/glsl/`],
  'cache/animations/': [`${video}/animations/glsl/`],
}

/** What a film calls a file that came with the app; other files keep their path. */
export function storedNameOf(path: string): string {
  for (const [name, places] of Object.entries(folders))
    for (const folder of places) if (path.startsWith(folder)) return name + path.slice(folder.length)
  return path
}

/** Where a file lies that a film names so. Names can have a folder of a phone before them. */
export function catalogueFileOf(name: string): string {
  const [, folder = '', file] = /(?:^|\/)(cache\/(?:filters|effects|animations)\/)([^/]+)$/.exec(name) ?? []
  const [first, ...others] = folders[folder] ?? []
  if (!first) return name
  return (others.find((place) => platform().files.bundled(place + file)) ?? first) + file
}
