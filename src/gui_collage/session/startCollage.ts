import { platform } from '@/app/environment'
import { logError, logWarning } from '@/app/logging/log'
import type { Collage } from '@/gui_collage/layout/collage'
import { plainStyle, styleOfMargins, updateLayoutStyle } from '@/gui_collage/layout/collageStyle'
import { bestLayout, focusOf, getMatchingCollages } from '@/gui_collage/layout/matching'
import { CollageSession, documentPath } from '@/gui_collage/session/CollageSession'
import { collageContent } from '@/gui_collage/session/collageContent'
import { type CollageDocument, readCollageDocument } from '@/gui_collage/session/collageDocument'
import { findFaces } from '@/gui_collage/session/findFaces'
import {
  createTavimoCollageProject,
  framePhotoOf,
  listCollageProjectImages,
  removeUnusedEdits,
} from '@/gui_collage/session/projectPhotos'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { textsOf } from '@/l10n/useTexts'
import type { FaceBox } from '@/media/faces/faceBoxes'
import { PlatformError } from '@/platform/errors'
import { HeldProject } from '@/projects/heldProject'
import { mediaFileExists } from '@/storage/storedFiles'

export const mostPhotos = 12
/**
 * So long the layout waits for faces. It stays as it shows: those that are found later only move their photos within their
 * frames.
 */
const facesWaitMs = 1500

/** How a new collage begins: the sliders of the margin tool as shares, and one of the matching layouts. */
export interface CollageInitConfig {
  readonly margin?: unknown
  readonly spacing?: unknown
  readonly corner?: unknown
  readonly index?: unknown
}

/** A new project of these photos, in the layout that suits them best. */
export async function beginCollage(photos: readonly string[], config: CollageInitConfig): Promise<CollageSession> {
  const exist = await Promise.all(photos.map(mediaFileExists))
  if (exist.includes(false)) {
    logWarning(`Collage: Image does not exist: ${photos[exist.indexOf(false)]}`)
    throw new PlatformError('not-found', 'One or more images do not exist')
  }
  const folder = await createTavimoCollageProject(photos)
  return HeldProject.open(folder, 'collage', (project) => arrange(project, config))
}

/** Puts the photos of a project into the layout that suits them best. */
async function arrange(
  project: HeldProject,
  { margin, spacing, corner, index }: CollageInitConfig,
): Promise<CollageSession> {
  const { folder } = project
  const photos = await Promise.all(listCollageProjectImages(folder).slice(0, mostPhotos).map(framePhotoOf))
  const faces = new Map<string, FaceBox[]>()
  let session: CollageSession | null = null
  const searching = findFaces(folder, photos, (file, found) => {
    faces.set(file, found)
    session?.setFaces(file, found)
  })
  await Promise.race([searching, new Promise((resolve) => setTimeout(resolve, facesWaitMs))])

  const layouts = getMatchingCollages(await collageContent().layouts(), photos.length)
  const chosen = typeof index === 'number' ? layouts[index] : undefined
  if (typeof index === 'number' && !chosen)
    logWarning(`Collage index ${index} is out of range (0-${layouts.length - 1}), falling back to auto-selection`)
  const subjects = photos.map((photo) => ({ ...photo, faces: faces.get(photo.file) }))
  const slider = (share: unknown, otherwise: number) => (typeof share === 'number' ? share * 100 - 50 : otherwise)
  const collage: Collage = {
    layout: chosen ?? bestLayout(layouts, subjects, null),
    ratio: null,
    style: updateLayoutStyle(
      plainStyle,
      styleOfMargins({ outside: slider(margin, 50), inside: slider(spacing, -50), radius: slider(corner, -48) }),
    ),
    photos,
  }
  const focus = Object.fromEntries(
    [...faces].flatMap(([file, found]) => {
      const point = focusOf(found)
      return point ? [[file, point]] : []
    }),
  )
  const opened = await CollageSession.open(project, { collage, focus, change: '', paid: false })
  session = opened
  for (const [file, found] of faces) if (!focus[file]) opened.setFaces(file, found)
  return opened
}

/** The collage of a project as it was left; null when not even its photos are there. */
export const reopenCollage = (folder: string): Promise<CollageSession | null> =>
  HeldProject.open(folder, 'collage', async (project) => {
    const document = await readDocument(folder)
    if (!document) {
      if (!listCollageProjectImages(folder).length) return null
      const isDamaged = platform().files.has(documentPath(folder))
      const session = await arrange(project, {})
      // Which photos had taken the place of others stood there, too. Told once the person sees it.
      if (isDamaged) void showMessageBar(textsOf('editor').collageArrangedAnew, { maxLines: 6 })
      return session
    }
    await removeUnusedEdits(folder, document.collage.photos)
    return CollageSession.open(project, document)
  })

/** What the project holds; null when that is lost, which leaves its photos. */
async function readDocument(folder: string): Promise<CollageDocument | null> {
  const { files } = platform()
  const path = documentPath(folder)
  if (!files.has(path)) return null
  try {
    return readCollageDocument(new TextDecoder().decode(await files.read(path)))
  } catch (error) {
    logError(`${path} cannot be read; the photos are arranged anew`, error)
    return null
  }
}
