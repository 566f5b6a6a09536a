import { useEffect, useRef, useState } from 'react'
import { toolMenuIconFor, toolNameFor } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { isToolGroup, type MenuTool, type ToolbarGroup, type ToolGroup, type ToolMenu } from '@/app/tools'
import styles from '@/editing/bar/ToolBar.module.css'
import { groupsAlong, onlyToolOf, type Way, wayTo } from '@/editing/bar/ways'
import { useUpright } from '@/editing/page/useUpright'
import { useChosenInMiddle } from '@/editing/panels/middle'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { KitText } from '@/gui_widgets/controls/KitText'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { isSecondTap } from '@/gui_widgets/secondTaps'
import { useTexts } from '@/l10n/useTexts'
import { useValue, ValueNotifier } from '@/platform/notifier'

/** What there is to say of a tool just now. */
export interface ToolState {
  readonly disabled?: boolean
  /** It changes something that has keyframes here. */
  readonly hasKeyframes?: boolean
}

interface ToolBarProps<T extends MenuTool> {
  menu: ToolMenu<T>
  /** The open tool. */
  open: JobKind | null
  onTool: (tool: T) => void
  stateOf?: (tool: T) => ToolState
  /** Groups never stand above their tools: the bar is equally high for every menu. */
  oneRow?: boolean
  /** The open groups. A page that holds them finds them again when the phone was turned, and can open others. */
  way?: ValueNotifier<Way>
  /** Leads back to the menu that this one has replaced, as that of something selected does. */
  onBack?: () => void
}

/**
 * The tools of an editor. Where a menu has nothing but groups, they stand above their tools, all in sight. Else a group
 * takes the place of the menu that it stands in, with a way back.
 */
export function ToolBar<T extends MenuTool>({
  menu,
  open,
  onTool,
  stateOf,
  oneRow,
  onBack,
  ...given
}: ToolBarProps<T>) {
  const { back } = useTexts('common')
  const upright = useUpright()
  const [own] = useState(() => new ValueNotifier<Way>([]))
  const way = given.way ?? own
  const setWay = (next: Way) => {
    way.value = next
  }
  const tabs = !oneRow && menu.every(isToolGroup) ? menu : []
  const path = groupsAlong(menu, useValue(way))
  if (!path.length && tabs[0]) path.push(tabs[0])
  if (!tabs.length && path.length && onlyToolOf(path.at(-1)!)) path.pop()
  const items = path.at(-1)?.children ?? menu
  const isWithin = path.length > (tabs.length ? 1 : 0)

  const tools = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: wherever a tool was opened from, the bar shows it
  useEffect(() => {
    if (open && !items.some(({ kind }) => kind === open)) setWay(wayTo(menu, open) ?? way.value)
  }, [open])
  const place = path.map(({ kind }) => kind).join()
  useChosenInMiddle(tools, `${open} ${place}`)

  return (
    <nav
      id="editorTools"
      // The second tap of a double one would close what the first has opened.
      onClickCapture={(event) => isSecondTap() && event.stopPropagation()}
      className={`${styles.bar} ${upright ? styles.upright : styles.side}`}
    >
      {tabs.length > 1 && (
        <div className={styles.groups}>
          {tabs.map(({ kind }) => (
            <button
              key={kind}
              type="button"
              className={styles.group}
              aria-expanded={kind === path[0]!.kind}
              onClick={() => setWay([kind])}
            >
              {/* The open one is bolder, so it is fitted anew. */}
              <KitText key={String(kind === path[0]!.kind)} mode="fit" minSize={9}>
                {toolNameFor(kind)}
              </KitText>
            </button>
          ))}
        </div>
      )}
      {/* Another group begins at its first tool. */}
      <div key={place} ref={tools} className={styles.tools}>
        {(isWithin || onBack) && (
          <IconButton
            icon="back_arrow"
            label={back}
            directional
            className={styles.back}
            onClick={() => (isWithin ? setWay(path.slice(0, -1).map(({ kind }) => kind)) : onBack?.())}
          />
        )}
        {items.map((item) => {
          const tool = isToolGroup(item) ? onlyToolOf(item) : item
          return (
            <BarButton
              key={item.kind}
              kind={item.kind}
              upright={upright}
              {...(tool && stateOf?.(tool))}
              pressed={tool?.panel && tool.kind === open}
              onClick={() => (tool ? onTool(tool) : setWay([...path, item as ToolGroup].map(({ kind }) => kind)))}
            />
          )
        })}
      </div>
    </nav>
  )
}

interface BarButtonProps extends ToolState {
  kind: JobKind | ToolbarGroup
  upright: boolean
  /** Nothing for what does not stay open. */
  pressed?: boolean
  onClick: () => void
}

function BarButton({ kind, upright, pressed, disabled, hasKeyframes, onClick }: BarButtonProps) {
  const texts = useTexts('editor')
  const name = toolNameFor(kind)
  // In a row that can be pushed aside one or two words take the room that they need. Other names are drawn smaller.
  const isWide = upright && name.split(' ').length < 3
  return (
    <button
      type="button"
      className={styles.tool}
      aria-pressed={pressed}
      aria-description={hasKeyframes ? texts.hasKeyframes : undefined}
      disabled={disabled}
      onClick={onClick}
    >
      <span className={styles.circle} data-keyframes={hasKeyframes || undefined}>
        <AppIcon icon={toolMenuIconFor(kind)} size={22} active={pressed} label="" />
      </span>
      <KitText maxLines={2} mode={isWide ? 'clip' : 'fit'} minSize={9} className={isWide ? styles.wide : ''}>
        {name}
      </KitText>
    </button>
  )
}
