import { type ReactNode, Suspense, use, useEffect, useRef } from 'react'
import { toolNameFor } from '@/app/features'
import { setUserPropertyEverywhere } from '@/app/logging/analytics'
import { nameOpenTool, setCurrentFeature } from '@/app/logging/eventContext'
import type { MenuTool } from '@/app/tools'
import styles from '@/editing/page/EditingPage.module.css'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { useOpenedFocus } from '@/gui_widgets/useOpenedFocus'

type LoadPanel = NonNullable<MenuTool['panel']>

/** Of each kind of controls, so that a tool can have others in another editor. */
const panels = new WeakMap<LoadPanel, ReturnType<LoadPanel>>()

/** The controls of what is open or chosen, in their place on the page. */
export function PanelSlot({ label, children }: { label: string; children: ReactNode }) {
  const panel = useRef<HTMLElement>(null)
  useOpenedFocus(panel, label)
  return (
    <section ref={panel} tabIndex={-1} className={styles.panel} aria-label={label}>
      {children}
    </section>
  )
}

/** The open tool's own controls, loaded with their first use. */
export function ToolPanelSlot({ tool: { kind, panel } }: { tool: MenuTool }) {
  useEffect(() => {
    const stopNaming = nameOpenTool(kind)
    setCurrentFeature(kind)
    setUserPropertyEverywhere('last_feat', kind)
    return () => {
      stopNaming()
      setCurrentFeature(null)
    }
  }, [kind])
  if (!panel) return null
  return (
    <PanelSlot label={toolNameFor(kind)}>
      <Suspense fallback={<ProgressRing size={32} className={styles.waiting} />}>
        <LoadedPanel load={panel} />
      </Suspense>
    </PanelSlot>
  )
}

function LoadedPanel({ load }: { load: LoadPanel }) {
  const loading = panels.get(load) ?? load()
  panels.set(load, loading)
  // After a lost connection the next opening tries again.
  loading.catch(() => panels.delete(load))
  const { Panel } = use(loading)
  return <Panel />
}
