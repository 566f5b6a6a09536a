import { useEffect } from 'react'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator, unlessGivenUp } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useClose } from '@/gui_widgets/routeContext'
import { textsOf } from '@/l10n/useTexts'
import { PlatformError } from '@/platform/errors'
import { useValue } from '@/platform/notifier'
import type { HeldProject } from '@/projects/heldProject'

/**
 * Opens a project for its page. Without one the person is told why: it is damaged, or another window has it. Whoever cancels
 * goes on at once, and the project is closed as soon as it is open.
 */
export async function openForPage<S extends { close(): Promise<void> }>(
  open: () => Promise<S | null>,
): Promise<S | null> {
  let session: S | null | undefined
  await runWithBusyIndicator(() =>
    unlessGivenUp(async (signal) => {
      const opened = await open().catch((error) => (signal.aborted ? undefined : tellOfOtherWindow(error)))
      if (signal.aborted) await opened?.close()
      else session = opened
    }, textsOf('common').opening),
  )
  if (session === null) void showMessageBar(textsOf('common').projectIsDamaged)
  return session ?? null
}

/** Says that another window has the project, if that is what went wrong. */
export function tellOfOtherWindow(error: unknown): undefined {
  if (!(error instanceof PlatformError && error.code === 'busy')) throw error
  void showMessageBar(textsOf('editor').projectOpenElsewhere)
}

/**
 * Ties a page to the project that it has open. The session ends with the page, and the page with its project: when that is
 * deleted, which the person is told, or opens anew in this window.
 */
export function useProjectPage(session: { readonly project: HeldProject; close(): Promise<void> }): void {
  const close = useClose()
  const lost = useValue(session.project.lost)
  useEffect(() => () => void session.close(), [session])
  useEffect(() => {
    if (!lost) return
    if (lost === 'deleted') void showMessageBar(textsOf('common').projectWasDeleted)
    close()
  }, [lost, close])
}
