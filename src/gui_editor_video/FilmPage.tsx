import { useMemo } from 'react'
import { EditingPage } from '@/editing/page/EditingPage'
import { dismissTool } from '@/editing/toolSession'
import { FilmCanvas } from '@/gui_editor_video/canvas/FilmCanvas'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { FilmContext } from '@/gui_editor_video/session/useFilm'
import { useTexts } from '@/l10n/useTexts'
import { historyOf } from '@/projects/DocumentSession'
import { useProjectPage } from '@/projects/projectPage'

/** Where clips become a film. */
export function FilmPage({ session }: { session: FilmSession }) {
  const texts = useTexts('common')
  const history = useMemo(() => historyOf(session), [session])
  useProjectPage(session)
  return (
    <FilmContext value={session}>
      <EditingPage
        title={texts.cutVideo}
        history={history}
        onEscape={() => dismissTool(session)}
        storing={session.storing}
        tools={null}
        panel={null}
      >
        <FilmCanvas />
      </EditingPage>
    </FilmContext>
  )
}
