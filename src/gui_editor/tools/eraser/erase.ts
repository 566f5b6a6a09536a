import { platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { remoteConfigBool } from '@/app/storage/remoteConfig'
import { touchedThings } from '@/editing/marking/touchedThings'
import { sentPixels } from '@/gui_editor/jobs/EditorJobs'
import type { EditSession } from '@/gui_editor/session/EditSession'
import type { Asked } from '@/gui_editor/session/edits'
import { runJobForResult } from '@/jobs/runJob'
import { withVision } from '@/media/faces/withVision'

/** Takes away what is marked, and of people and things all that belongs to it. */
export async function erase(session: EditSession, marks: Blob, signal: AbortSignal, exact: boolean): Promise<void> {
  const { mask, staying } = await touchedThings().meant(session, marks, { exact })
  await fill(session, ['eraseMarked', mask, staying], mask, signal)
}

/**
 * Does an edit that closes holes on this device, or at the backend where the models cannot be had or the configuration says
 * so. What one of them fails at, the other one does.
 */
export async function fill(session: EditSession, edit: Asked, mask: Blob, signal: AbortSignal): Promise<void> {
  const here = () => session.make(edit, { signal })
  const there = () => eraseAtBackend(session, mask, signal)
  const canFill = await session
    .ask((vision) => vision.readyToFill())
    .then(
      () => true,
      () => false,
    )
  const [first, second] = canFill && !remoteConfigBool('is_flask_inpaint') ? [here, there] : [there, here]
  try {
    await first()
  } catch (error) {
    if (signal.aborted) return
    logWarning('What was marked is erased in the other way', error)
    await second()
  }
}

async function eraseAtBackend(session: EditSession, mask: Blob, signal: AbortSignal): Promise<void> {
  const prefix = session.newFilePrefix()
  const [sent, marked, result] = [`${prefix}sent.png`, `${prefix}mask.png`, `${prefix}result.png`]
  const photo = await session.stored()
  await platform().files.write(marked, mask)
  await withVision(async (vision) => {
    await vision.setBase(photo)
    await vision.exportBase(sent, sentPixels)
  })
  if (signal.aborted) return
  const request = { uploads: { 'image.png': sent, 'mask.png': marked }, outputPath: result }
  await runJobForResult('eraser', request, { signal })
  await session.make(['takeResult', { result, sent }], { signal })
}
