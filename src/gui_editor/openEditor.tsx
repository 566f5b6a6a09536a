import type { ReactNode } from 'react'
import { jobKindByName } from '@/app/features'
import type { RouteArguments } from '@/app/routing/pages'
import { EditorPage } from '@/gui_editor/EditorPage'
import { EditSession } from '@/gui_editor/session/EditSession'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { textsOf } from '@/l10n/useTexts'
import { getImage } from '@/media/pick/mediaPicker'
import { projectOf } from '@/projects/projectFolder'
import { openForPage } from '@/projects/projectPage'

const textOr = (value: unknown): string | null => (typeof value === 'string' && value !== '' ? value : null)

const pageOf = (session: EditSession, tool: unknown): ReactNode => (
  <EditorPage session={session} tool={jobKindByName(textOr(tool) ?? '')} />
)

/** The editor with a new project of a photo: of the given one, or of one that the person picks now. */
export async function openPhotoEditor({ imagePathIn, appState }: RouteArguments): Promise<ReactNode | null> {
  const photo = textOr(imagePathIn) ?? (await getImage())
  const session =
    photo && (await runWithBusyIndicator(() => EditSession.create(photo), { label: textsOf('common').opening }))
  return session ? pageOf(session, appState) : null
}

/** The editor with a project where it was left. */
export async function openEditorProject({ projectDir, appState }: RouteArguments): Promise<ReactNode | null> {
  const folder = projectOf(`${textOr(projectDir) ?? ''}/`)
  const session = folder && (await openForPage(() => EditSession.open(folder)))
  return session ? pageOf(session, appState) : null
}
