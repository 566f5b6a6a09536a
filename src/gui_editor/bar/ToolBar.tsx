import { useEffect, useRef, useState } from 'react'
import { appRegistry, toolMenuIconFor, toolNameFor } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { remoteConfigBool } from '@/app/storage/remoteConfig'
import { groupTools, type Tool, type ToolbarGroup } from '@/app/tools'
import styles from '@/gui_editor/bar/ToolBar.module.css'
import { KitText } from '@/gui_widgets/controls/KitText'
import { AppIcon } from '@/gui_widgets/images/AppIcon'

/** The tools of these groups that are switched on and that have a panel. */
export const offeredTools = (groups: readonly ToolbarGroup[]): Tool[] =>
  [...appRegistry().tools.values()].filter(
    ({ group, panel, featureFlagKey }) =>
      panel && group && groups.includes(group) && (!featureFlagKey || remoteConfigBool(featureFlagKey)),
  )

interface ToolBarProps {
  tools: readonly Tool[]
  /** The open tool. */
  open: JobKind | null
  /** Upright it is a row at the bottom, else a column at the side. */
  upright: boolean
  onTool: (tool: Tool) => void
  /** Shows the tools of one group without the group itself. */
  plain?: boolean
}

/** All tools in their groups. A tap on a group unfolds it in its place. */
export function ToolBar({ tools, open, upright, onTool, plain = false }: ToolBarProps) {
  const groups = groupTools(tools)
  const ownGroup = tools.find(({ kind }) => kind === open)?.group
  const [unfolded, setUnfolded] = useState<ToolbarGroup | null>(ownGroup ?? groups[0]?.kind ?? null)
  const bar = useRef<HTMLElement>(null)
  useEffect(() => {
    if (ownGroup) setUnfolded(ownGroup)
  }, [ownGroup])
  // biome-ignore lint/correctness/useExhaustiveDependencies: what unfolds or opens moves into view
  useEffect(() => {
    const { current } = bar
    const target =
      current?.querySelector<HTMLElement>('[aria-pressed=true]') ??
      current?.querySelector<HTMLElement>('[aria-expanded=true]')
    target?.scrollIntoView({ behavior: 'smooth', block: 'nearest', inline: 'center' })
  }, [open, unfolded])

  return (
    <nav
      ref={bar}
      id="editorTools"
      // The second tap of a double one would close what the first has opened.
      onClickCapture={(event) => event.detail > 1 && event.stopPropagation()}
      className={`${styles.bar} ${upright ? styles.upright : styles.side} ${plain ? styles.plain : ''}`}
    >
      {groups.map(({ kind, children }) => (
        <div key={kind} className={styles.group}>
          {!plain && (
            <button
              type="button"
              className={styles.head}
              aria-expanded={kind === unfolded}
              onClick={() => setUnfolded(kind === unfolded ? null : kind)}
            >
              <AppIcon icon={toolMenuIconFor(kind)} size={24} active={kind === unfolded} label="" />
              <ToolName upright={upright}>{toolNameFor(kind)}</ToolName>
            </button>
          )}
          {kind === unfolded &&
            children.map((tool) => (
              <button
                key={tool.kind}
                type="button"
                className={styles.tool}
                aria-pressed={tool.kind === open}
                onClick={() => onTool(tool)}
              >
                <span className={styles.circle}>
                  <AppIcon icon={toolMenuIconFor(tool.kind)} size={22} active={tool.kind === open} label="" />
                </span>
                <ToolName upright={upright}>{toolNameFor(tool.kind)}</ToolName>
              </button>
            ))}
        </div>
      ))}
    </nav>
  )
}

/** In a row that can be pushed aside one or two words take the room that they need. Other names are drawn smaller. */
function ToolName({ children: name, upright }: { children: string; upright: boolean }) {
  const isWide = upright && name.split(' ').length < 3
  return (
    <KitText maxLines={2} mode={isWide ? 'clip' : 'fit'} minSize={9} className={isWide ? styles.wide : ''}>
      {name}
    </KitText>
  )
}
