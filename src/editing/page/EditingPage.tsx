import { type CSSProperties, type ReactNode, useEffect, useMemo, useState } from 'react'
import { platform } from '@/app/environment'
import { StageContext } from '@/editing/canvas/stage'
import { ColouredSafeArea } from '@/editing/page/ColouredSafeArea'
import styles from '@/editing/page/EditingPage.module.css'
import { useGuardedWindow, useKeys } from '@/editing/page/keys'
import { useUpright } from '@/editing/page/useUpright'
import { ResultAppBar, type ResultAppBarProps } from '@/gui_widgets/bars/ResultAppBar'
import type { StepHistory } from '@/gui_widgets/bars/resultActions'
import { PanZoomController } from '@/gui_widgets/images/panZoom'
import { useValue, type Value } from '@/platform/notifier'

interface EditingPageProps extends Omit<ResultAppBarProps, 'title' | 'titleUnseen' | 'histories'> {
  /** Shows where the bar at the top has room for it. */
  title: string
  /** The steps of what is edited. */
  history: StepHistory
  /** Lets go of what is open or chosen; answers whether there was anything. */
  onEscape: () => boolean
  /** Whether something is still being written, which a closed window would lose. */
  storing: Value<boolean>
  /** All tools. */
  tools: ReactNode
  /** The controls of the open one. */
  panel: ReactNode
  /** Lies over the tools while the open one has changed something. */
  confirm?: ReactNode
  /**
   * What else belongs to the picture, such as its timeline, with undo and redo of its own. It stands below the picture, and a
   * panel lies over it: the picture stays as it is.
   */
  dock?: ReactNode
  /** What is edited. */
  children: ReactNode
}

/** The page of every editor: what is edited, and the tools below it, or beside it where the screen is wide. */
export function EditingPage(props: EditingPageProps) {
  const { title, history, onEscape, storing, tools, panel, confirm, dock, children, ...bar } = props
  const upright = useUpright()
  const hasRoom = useLasting(Boolean(panel))
  const keyboard = useKeyboard()
  const [overlay, setOverlay] = useState<HTMLElement | null>(null)
  const [stage, setStage] = useState<HTMLElement | null>(null)
  const [zoom] = useState(() => new PanZoomController())
  const [ownHistory, setOwnHistory] = useState<StepHistory | null>(null)
  const histories = useMemo(() => [...(ownHistory ? [ownHistory] : []), history], [history, ownHistory])
  useKeys(histories, onEscape)
  useGuardedWindow(storing)
  return (
    <StageContext value={{ overlay, setOverlay, stage, zoom, histories, setOwnHistory }}>
      <ColouredSafeArea color="var(--background)">
        <div
          className={`${styles.page} ${upright ? styles.upright : ''} ${dock ? styles.docked : ''}`}
          style={{ '--keyboard': `${keyboard}px` } as CSSProperties}
        >
          <ResultAppBar
            {...bar}
            // While a tool is open, the next thing to do is to end it.
            onExport={panel ? undefined : bar.onExport}
            title={title}
            titleUnseen={upright}
            backIcon="back_arrow"
            histories={dock ? undefined : histories}
          />
          <div className={styles.body}>
            {!upright && tools}
            <div id="editorPicture" ref={setStage} className={styles.stage}>
              {children}
            </div>
            {dock && <div className={styles.dock}>{dock}</div>}
            {/* Whoever turns the phone keeps what they have set: the panel stays in the same place of this tree. */}
            {(upright || hasRoom) && (
              <div className={upright ? styles.bottom : styles.side}>
                <div className={styles.slot} data-room={hasRoom}>
                  {panel}
                </div>
                {upright ? (
                  <div className={styles.bar}>
                    {/* What lies under the answer is out of reach, also for keys. */}
                    <div className={styles.tools} inert={Boolean(confirm)}>
                      {tools}
                    </div>
                    {confirm && <div className={styles.confirm}>{confirm}</div>}
                  </div>
                ) : (
                  confirm
                )}
              </div>
            )}
          </div>
        </div>
      </ColouredSafeArea>
    </StageContext>
  )
}

/** How much of the page a keyboard covers: some browsers lay it over the page, and push that up to show the field. */
function useKeyboard(): number {
  const { keyboard } = useValue(platform().device.metrics)
  useEffect(() => {
    if (keyboard) scrollTo(0, 0)
  }, [keyboard])
  return keyboard
}

/** Between two tools there is a moment without any, in which the picture must not move. */
const betweenToolsMs = 250

/** Whether it is so, or was a moment ago. */
function useLasting(isSo: boolean): boolean {
  const [lasts, setLasts] = useState(isSo)
  useEffect(() => {
    const timer = setTimeout(() => setLasts(isSo), isSo ? 0 : betweenToolsMs)
    return () => clearTimeout(timer)
  }, [isSo])
  return isSo || lasts
}
