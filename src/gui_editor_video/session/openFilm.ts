import { engine, platform } from '@/app/environment'
import { UserFacingError } from '@/app/errors'
import { logError } from '@/app/logging/log'
import { mediaItems, type VideoProjectDocument } from '@/engine/film/film'
import { isFilmFile, mediumOf } from '@/engine/film/filmFiles'
import type { FilmPlayer } from '@/engine/film/types'
import { clipDirPath, clipsDirPath, projectVideoPath } from '@/gui_editor_video/clipPaths'
import { faceKeeper } from '@/gui_editor_video/faces/FaceKeeper'
import type { Order } from '@/gui_editor_video/film/edits/add'
import { emptyFilm, readProjectHistory } from '@/gui_editor_video/film/projectFile'
import { find } from '@/gui_editor_video/film/timeline'
import { isPicture } from '@/gui_editor_video/items/itemFrame'
import { openResults } from '@/gui_editor_video/results/FilmResults'
import { resultKinds } from '@/gui_editor_video/results/resultKinds'
import { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { arrivalNote, asidePath, projectStatePath } from '@/gui_editor_video/session/filmFiles'
import { keepFacts } from '@/gui_editor_video/session/keepFacts'
import type { ArrivingClip, PickedClip } from '@/gui_editor_video/session/takeIn'
import { keepEffectFiles } from '@/gui_editor_video/sound/effectFiles'
import { takeUpVoices } from '@/gui_editor_video/sound/voiceNotes'
import { showOverlayToast } from '@/gui_widgets/popups/notices'
import { busyStep } from '@/gui_widgets/popups/runWithBusyIndicator'
import { textsOf } from '@/l10n/useTexts'
import { PlatformError } from '@/platform/errors'
import { nameOf } from '@/platform/filePaths'
import type { Steps } from '@/projects/DocumentSession'
import { HeldProject } from '@/projects/heldProject'
import { createProject, readProjectConfig } from '@/projects/projectFolder'

class FilmsNotSupported extends UserFacingError {
  override name = 'FilmsNotSupported'
  get userMessage(): string {
    return textsOf('common').videoEditingIsntSupported
  }
}

/** Starts what shows films. That takes a moment, in which a person may still choose the clips. */
export async function openPlayer(): Promise<FilmPlayer> {
  try {
    return await engine().openFilmPlayer()
  } catch (error) {
    const isOld = error instanceof PlatformError && error.code === 'unsupported'
    throw isOld ? new FilmsNotSupported(error.message, { cause: error }) : error
  }
}

/** A new film of these clips. It opens with the first one that can be used; the others come into their places. */
export async function createFilm(
  picked: readonly PickedClip[],
  player: Promise<FilmPlayer>,
): Promise<FilmSession | null> {
  const folder = createProject({ feature: 'videoEdit' })
  const session = await openWith(folder, player).catch(async (error) => {
    await platform().files.remove(await folder)
    throw error
  })
  const stopTelling = session.media.arriving.listen(tellOfSlowClips)
  await Promise.race([session.media.add(picked, { isStep: false }), hasClips(session)])
  stopTelling()
  busyStep().value = null
  if (session.kept.videoClips.length) return session
  await session.close()
  await platform().files.remove(session.folder)
  return null
}

/** Until the film shows, the person waits for clips that have to be converted, and may give them up. */
function tellOfSlowClips(clips: readonly ArrivingClip[]): void {
  const slow = clips.filter(({ cancel }) => cancel)
  if (!slow.length) return
  busyStep().value = {
    share: slow[0]!.share,
    label: textsOf('video').preparingClips({ count: clips.length }),
    cancel: () => {
      for (const { cancel } of slow) cancel?.()
    },
  }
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
  const session = await openWith(folder, openPlayer())
  const arriving = takeUp(session).catch((error) => logError('Not all clips of the film are here', error))
  if (!session.kept.videoClips.length) await Promise.race([arriving, hasClips(session)])
  if (!session.kept.videoClips.length) {
    await session.close()
    return null
  }
  await takeUpVoices(session).catch((error) => logError('A voice was not brought into the film', error))
  const { playhead } = (await readProjectConfig(folder)) ?? {}
  if (typeof playhead === 'number') session.seek(playhead)
  return session
}

const isMedium = (path: string): boolean => /\/(video|image)\.\w+$/.test(path)

/** Of each clip what was made of it last. What lay on the film is none. */
function newestOfClips(media: readonly string[]): string[] {
  const versions = media.flatMap((path) => {
    const [, clip, version] = /\/clip_(\d+)\/(\d+)\/[^/]+$/.exec(path) ?? []
    return clip ? [{ path, clip: Number(clip), version: Number(version) }] : []
  })
  versions.sort((one, other) => one.clip - other.clip || other.version - one.version)
  return versions.flatMap(({ path, clip }, at) => (versions[at - 1]?.clip === clip ? [] : path))
}

/** Goes on with clips that were on their way when the film was left, also when the whole app was closed. */
async function takeUp(session: FilmSession): Promise<void> {
  const { files } = platform()
  const folder = clipsDirPath(session.folder)
  const stored = files.list(folder, true).flatMap((entry) => (entry.folder ? [] : [entry.path]))
  const media = stored.filter(isMedium)
  const notes = stored.filter((path) => nameOf(path) === arrivalNote)
  // Without its steps a film begins anew with its clips.
  if (!session.kept.videoClips.length && !notes.length)
    return session.media.add(newestOfClips(media), { isStep: false })

  const idOf = (path: string) => path.slice(folder.length).split('/')[0]!
  const films = session.steps.all.flatMap((film) =>
    mediaItems(film)
      .filter((item) => !isPicture(item))
      .map(mediumOf),
  )
  const expected = new Set([...films.filter(isFilmFile).map((path) => session.procFolder + path), ...notes].map(idOf))
  for (const path of media) expected.delete(idOf(path))
  const gone: string[] = []
  // Another window may still be storing it.
  for (const id of expected) if (!(await engine().probe(projectVideoPath(session.folder, id, 0)))) gone.push(id)
  for (const id of gone) {
    session.media.lose(id)
    await files.remove(clipDirPath(session.folder, id))
  }
  // Their originals are out of reach by now.
  if (gone.length) showOverlayToast(textsOf('video').clipsNotStored, { type: 'error' })

  for (const note of notes) {
    const id = idOf(note)
    const medium = media.find((path) => idOf(path) === id)
    if (!medium) continue
    // The app was closed when the clip was in the film and its note still there.
    if (session.steps.all.some((film) => find(film, id))) await files.remove(note)
    else {
      const order: Order = JSON.parse(new TextDecoder().decode(await files.read(note)))
      await session.media.arrive(medium, id, order, session.kept.videoClips.length > 0)
    }
  }
}

/** Ends a player that nobody needs, once it is open. */
export const closeUnused = (player: Promise<FilmPlayer>): void => void player.then((one) => one.close()).catch(() => {})

async function openWith(folder: string | Promise<string>, player: Promise<FilmPlayer>): Promise<FilmSession> {
  try {
    return await HeldProject.open(await folder, 'videoEdit', async (project) => {
      const [steps, ready] = await Promise.all([readSteps(project.folder), player])
      const session = new FilmSession(project, steps, ready)
      keepEffectFiles(session)
      keepFacts(session)
      faceKeeper(session)
      openResults(session, resultKinds)
      return session
    })
  } catch (error) {
    closeUnused(player)
    throw error
  }
}

/** The steps of a film; a new one has nothing yet. Those that cannot be read are put aside, and the film begins anew. */
async function readSteps(folder: string): Promise<Steps<VideoProjectDocument>> {
  const { files } = platform()
  const path = projectStatePath(folder)
  const numbers = files.list(clipsDirPath(folder)).map((entry) => Number(/clip_(\d+)$/.exec(entry.path)?.[1] ?? -1))
  // What is left of its clips lies in their old folders: nothing may be written over it.
  const empty = { all: [{ ...emptyFilm(), nextClipId: Math.max(-1, ...numbers) + 1 }], at: 0 }
  if (!files.has(path)) return empty
  try {
    const steps = readProjectHistory(new TextDecoder().decode(await files.read(path)))
    return steps.all.length ? steps : empty
  } catch (error) {
    logError('ProjectStateManager: failed to load state', error)
    await files.copy(path, asidePath(folder))
    showOverlayToast(textsOf('video').filmWasDamaged, { type: 'error' })
    return empty
  }
}
