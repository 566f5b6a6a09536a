/*
 * Finds out what the editor is to work on and builds the fitting page. A named project comes
 * first, then several picked photos, then the single photo at hand, and last a photo picked now.
 * Several photos go to the batch editor without a model; the other cases open one through
 * openForPage.
 */
import type { ReactNode } from 'react'
import type { RouteArguments } from '@/app/routing/pages'
import { keepMeasured, knownLook } from '@/funnel_stylmo/analysis/freeLook'
import { BatchEditorPage } from '@/funnel_stylmo/batch/BatchEditorPage'
import { EditorPage } from '@/funnel_stylmo/editor/EditorPage'
import { TryOnEditorModel } from '@/funnel_stylmo/editor/TryOnEditorModel'
import { savedLookNamed } from '@/funnel_stylmo/looks/savedLooks'
import { pickPhotoAndStart, setLookToOpen } from '@/funnel_stylmo/navigation'
import { chooseProject, projectOfPhoto } from '@/funnel_stylmo/photoProjects'
import { intentNamed, tryOnState } from '@/funnel_stylmo/tryOnState'
import { projectNamed, sourcePhotoPath } from '@/projects/projectFolder'
import { openForPage } from '@/projects/projectPage'

/** The editor with a project, or with the photo or photos that were picked. Without any the person picks one now. */
export async function openEditor(args: RouteArguments): Promise<ReactNode | null> {
  const state = tryOnState()
  const intent = 'intent' in args ? intentNamed(args.intent) : state.value.intent
  const given = projectNamed(args.projectDir)
  // Done before the branches, so that the look is waiting whichever editor opens.
  if (typeof args.lookId === 'string') setLookToOpen(await savedLookNamed(args.lookId))
  if (!given && state.hasBatchPhotos) return <BatchEditorPage intent={intent} />
  const photo = given ? null : (state.value.photo ?? (await pickPhotoAndStart('gallery')))
  if (!given && !photo) return null
  // Without a project the photo can't be null here, as the line above has returned already.
  const model = await openForPage(async () => TryOnEditorModel.open(given ?? (await projectOfPhoto(photo!))))
  // A project that didn't open must not replace the person's photo.
  if (model && given) await choose(given)
  return model && <EditorPage model={model} intent={intent} runs={args.itemRun === true} />
}

/** From now on this is the person's photo, with what was measured on it. */
async function choose(folder: string): Promise<void> {
  chooseProject(folder)
  // Measurements are an extra: when reading or keeping them fails, the editor opens all the same.
  const look = await knownLook(folder).catch(() => null)
  if (look?.measured) await keepMeasured(sourcePhotoPath(folder), look.measured).catch(() => {})
}
