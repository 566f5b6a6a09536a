import { engine, platform } from '@/app/environment'
import { logError } from '@/app/logging/log'
import type { VideoProjectDocument } from '@/engine/film/film'
import { cutOutJobs } from '@/gui_editor_video/cutting/cutOutJobs'
import { faceKeeper } from '@/gui_editor_video/faces/FaceKeeper'
import { emptyFilm, readProjectHistory } from '@/gui_editor_video/film/projectFile'
import { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { projectStatePath } from '@/gui_editor_video/session/filmFiles'
import type { PickedClip } from '@/gui_editor_video/session/takeIn'
import { keepEffectFiles } from '@/gui_editor_video/sound/effectFiles'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { textsOf } from '@/l10n/useTexts'
import { folderOf } from '@/platform/filePaths'
import { nextTimeMs } from '@/platform/files'
import type { Steps } from '@/projects/DocumentSession'
import { HeldProject } from '@/projects/heldProject'
import { createProject, procFolderOf, readProjectConfig } from '@/projects/projectFolder'

/** A new film of these clips. It opens with the first one that can be used; the others come into their places. */
export async function createFilm(picked: readonly PickedClip[]): Promise<FilmSession | null> {
  const folder = await createProject({ feature: 'videoEdit' })
  const session = await openWith(folder, async () => ({ all: [emptyFilm()], at: 0 }))
  const adding = session.add(picked, { isStep: false })
  await Promise.race([adding, hasClips(session)])
  if (session.kept.videoClips.length) return session
  await session.close()
  await platform().files.remove(folder)
  return null
}

const hasClips = (session: FilmSession): Promise<void> =>
  new Promise((resolve) => {
    const stop = session.shown.listen((film) => {
      if (!film.videoClips.length) return
      stop()
      resolve()
    })
  })

/** A film where it was left; null when nothing is left of it. */
export async function reopenFilm(folder: string): Promise<FilmSession | null> {
  const session = await openWith(folder, () => readSteps(folder))
  if (!session.kept.videoClips.length) {
    // What its clips were is lost, but not the clips.
    const clips = platform()
      .files.list(`${procFolderOf(folder)}clips`, true)
      .flatMap(({ path, folder: isFolder }) => (!isFolder && /\/(video|image)\.\w+$/.test(path) ? [path] : []))
    if (clips.length) await session.add(clips, { isStep: false })
  }
  if (!session.kept.videoClips.length) {
    await session.close()
    return null
  }
  const { playhead } = (await readProjectConfig(folder)) ?? {}
  if (typeof playhead === 'number') session.seek(playhead)
  return session
}

function openWith(folder: string, read: () => Promise<Steps<VideoProjectDocument>>): Promise<FilmSession> {
  return HeldProject.open(folder, 'videoEdit', async (project) => {
    const steps = await read()
    const session = new FilmSession(project, steps, await engine().openFilmPlayer())
    keepEffectFiles(session)
    faceKeeper(session)
    cutOutJobs(session)
    return session
  })
}

/** The steps of a film. Those that cannot be read are put aside, and the film begins anew. */
async function readSteps(folder: string): Promise<Steps<VideoProjectDocument>> {
  const { files } = platform()
  const path = projectStatePath(folder)
  const anew = { all: [emptyFilm()], at: 0 }
  if (!files.has(path)) return anew
  try {
    const steps = readProjectHistory(new TextDecoder().decode(await files.read(path)))
    return steps.all.length ? steps : anew
  } catch (error) {
    logError('ProjectStateManager: failed to load state', error)
    await files.copy(path, `${folderOf(path)}/project_state_${nextTimeMs()}.json`)
    void showMessageBar(textsOf('video').filmWasDamaged)
    return anew
  }
}
