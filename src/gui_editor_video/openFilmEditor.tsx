import type { ReactNode } from 'react'
import { isOffered, jobKindByName } from '@/app/features'
import type { RouteArguments } from '@/app/routing/pages'
import { FilmPage } from '@/gui_editor_video/FilmPage'
import { filmTool } from '@/gui_editor_video/filmMenu'
import { openTool } from '@/gui_editor_video/openTool'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { closeUnused, createFilm, openPlayer, reopenFilm } from '@/gui_editor_video/session/openFilm'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { textsOf } from '@/l10n/useTexts'
import { getOriginals } from '@/media/pick/mediaPicker'
import { projectOf, readProjectConfig } from '@/projects/projectFolder'
import { openForPage } from '@/projects/projectPage'

/**
 * The video editor: with a project, or with a new film of the given clip or of those that the person picks now. A tool that is
 * named is open already, and so are the settings of its export for whoever comes for that.
 */
export async function openFilmEditor({
  projectDir,
  imagePathIn,
  appState,
  exports,
}: RouteArguments): Promise<ReactNode | null> {
  const given = typeof imagePathIn === 'string' ? imagePathIn : ''
  const project = typeof projectDir === 'string' && projectDir ? `${projectDir}/` : await filmOf(given)
  const session = await (project === null ? beginFilm(given) : openFilm(projectOf(project)))
  const tool = filmTool(jobKindByName(typeof appState === 'string' ? appState : ''))
  // Others act at once: a person has to tap them.
  if (session && tool?.panel && isOffered(tool.kind) && tool.isReady?.(session) !== false) openTool(session, tool)
  return session && <FilmPage session={session} exports={exports === true} />
}

/** The film that a file belongs to, such as an exported one: whoever wants to edit that goes on where it was left. */
async function filmOf(path: string): Promise<string | null> {
  const project = projectOf(path)
  return project && (await readProjectConfig(project))?.feature === 'videoEdit' ? project : null
}

const openFilm = async (folder: string | null): Promise<FilmSession | null> =>
  folder ? openForPage(() => reopenFilm(folder)) : null

async function beginFilm(clip: string): Promise<FilmSession | null> {
  const player = openPlayer()
  // Who chooses nothing need not know that it failed.
  player.catch(() => {})
  const picked = clip ? [clip] : await getOriginals()
  if (picked.length)
    return (await runWithBusyIndicator(() => createFilm(picked, player), { label: textsOf('common').opening })) ?? null
  closeUnused(player)
  return null
}
