import type { ReactNode } from 'react'
import { MarkableContext } from '@/editing/marking/markable'
import type { EditSession } from '@/gui_editor/session/EditSession'
import { SessionContext } from '@/gui_editor/session/useSession'

/** What stands in here works on this photo. */
export const OpenPhoto = ({ session, children }: { session: EditSession; children: ReactNode }) => (
  <SessionContext value={session}>
    <MarkableContext value={session}>{children}</MarkableContext>
  </SessionContext>
)
