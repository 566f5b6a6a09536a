import { platform } from '@/app/environment'
import { touchedThings } from '@/editing/marking/touchedThings'
import type { EditSession } from '@/gui_editor/session/EditSession'

/**
 * Looks at a photo before anybody asks, so that whoever opens a tool finds the faces and things marked. The first time that
 * needs many megabytes, which on a slow line would hold up what the person does meanwhile.
 */
export async function lookAhead(session: EditSession, isOpen: () => boolean): Promise<void> {
  if (platform().device.savesData()) return
  await session.ask((vision) => vision.prepare('faces')).catch(() => {})
  if (isOpen()) await touchedThings().study(session)
}
