import type { ReactNode } from 'react'
import type { RouteArguments } from '@/app/routing/pages'
import { FilmPage } from '@/gui_editor_video/FilmPage'
import { createFilm, reopenFilm } from '@/gui_editor_video/session/openFilm'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { getOriginals } from '@/media/pick/mediaPicker'
import { projectOf } from '@/projects/projectFolder'
import { openForPage } from '@/projects/projectPage'

/** The video editor: with a project, or with a new film of the given clip or of those that the person picks now. */
export async function openFilmEditor({ projectDir, imagePathIn }: RouteArguments): Promise<ReactNode | null> {
  if (typeof projectDir === 'string' && projectDir) {
    const folder = projectOf(`${projectDir}/`)
    const session = folder && (await openForPage(() => reopenFilm(folder)))
    return session ? <FilmPage session={session} /> : null
  }
  const picked = typeof imagePathIn === 'string' && imagePathIn ? [imagePathIn] : await getOriginals()
  const session = picked.length ? await runWithBusyIndicator(() => createFilm(picked)) : null
  return session ? <FilmPage session={session} /> : null
}
