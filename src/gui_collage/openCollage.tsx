/*
 * Turns route arguments into a collage page around a session, or into null when there is nothing
 * to show. A project folder takes precedence and is reopened; otherwise photos from the arguments
 * or the picker begin a new session.
 */
import type { ReactNode } from 'react'
import { isJsonObject } from '@/app/json'
import type { RouteArguments } from '@/app/routing/pages'
import { CollagePage } from '@/gui_collage/CollagePage'
import { beginCollage, mostPhotos, reopenCollage } from '@/gui_collage/session/startCollage'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { textsOf } from '@/l10n/useTexts'
import { getImages } from '@/media/pick/mediaPicker'
import { projectOf } from '@/projects/projectFolder'
import { openForPage } from '@/projects/projectPage'

const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''

/** The collage editor: with a project, or with a new one of the given photos or of those that the person picks now. */
export async function openCollageEditor(args: RouteArguments): Promise<ReactNode | null> {
  if (isText(args.projectDir)) return openCollageProject(projectOf(`${args.projectDir}/`))
  const given = Array.isArray(args.imagePathsIn) ? args.imagePathsIn.filter(isText) : []
  // An empty list, or one whose entries were all dropped as not being text, brings up the picker.
  // The cut also applies to given photos, so a surplus is left out without an error.
  const photos = (given.length ? given : await getImages(mostPhotos)).slice(0, mostPhotos)
  if (!photos.length) return null
  const config = isJsonObject(args.collageInitConfig) ? args.collageInitConfig : {}
  const session = await runWithBusyIndicator(() => beginCollage(photos, config), { label: textsOf('common').opening })
  return session ? <CollagePage session={session} /> : null
}

async function openCollageProject(folder: string | null): Promise<ReactNode | null> {
  // A null folder gives null without opening anything.
  const session = folder && (await openForPage(() => reopenCollage(folder)))
  return session ? <CollagePage session={session} /> : null
}
