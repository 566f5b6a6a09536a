/*
 * Draws the home's tool menu: tabs choose a group, and a tap on a tool hands its kind to openTool.
 * The component keeps one piece of state, the index of the chosen group; everything else comes in
 * as props or falls back to a default. The look travels two ways: all its parts become CSS
 * variables on the section, and the two icon sizes also go straight to the icons.
 */
import { type CSSProperties, useState } from 'react'
import { toolMenuIconFor, toolNameFor } from '@/app/features'
import { usePortraitLayout } from '@/app/screen'
import { Choices } from '@/gui_widgets/controls/Choices'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { rem } from '@/gui_widgets/theme/textStyles'
import styles from '@/home/blocks/HomeToolMenu.module.css'
import { openTool } from '@/home/homeActions'
import { type HomeToolGroup, homeToolGroups, initialToolGroupIndex } from '@/home/quickEdit'
import { useTexts } from '@/l10n/useTexts'

/** What a published layout may change of the look; the style sheet holds the usual values. */
export interface ToolMenuLook {
  /**
   * Any other part is accepted and becomes a variable too. Strings pass unchanged, numbers get
   * `px`, and numbers of parts ending in `FontSize` go through rem instead.
   */
  readonly [part: string]: number | string | undefined
  readonly tabIconSize?: number
  readonly toolIconSize?: number
}

/** `tabRadius: 8` becomes the variable `--tab-radius: 8px`. */
const variablesOf = (look: ToolMenuLook): CSSProperties =>
  Object.fromEntries(
    Object.entries(look).map(([part, value]) => [
      `--${part.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)}`,
      typeof value !== 'number' ? value : part.endsWith('FontSize') ? rem(value) : `${value}px`,
    ]),
  )

interface HomeToolMenuProps {
  groups?: readonly HomeToolGroup[]
  /** The place of the group that shows first. */
  initialIndex?: number
  /** Absent shows the usual one, empty none. */
  title?: string
  look?: ToolMenuLook
}

/** The editor's tools in groups. A tap on one begins with a photo. */
export function HomeToolMenu({ groups = homeToolGroups(), initialIndex, title, look = {} }: HomeToolMenuProps) {
  const texts = useTexts('common')
  const portrait = usePortraitLayout()
  // The prop counts on the first render only; a later initialIndex doesn't move a choice already
  // held in state.
  const [chosen, setChosen] = useState(initialIndex ?? initialToolGroupIndex(groups))
  // Keeps the choice valid when fewer groups arrive: 3 chosen with 2 groups left gives 1. An empty
  // list gives -1, so the return below must come before `groups[selected]` is read.
  const selected = Math.min(chosen, groups.length - 1)
  const heading = title ?? texts.quickEdit
  // Has to stay below the hooks, which React needs in the same order on every render.
  if (!groups.length) return null
  // A single group gets neither tabs nor the tab panel role. The tools' container is keyed by the
  // group's kind, so another tab mounts a new one instead of reusing the old.
  return (
    <section className={`${styles.menu} ${portrait ? '' : styles.wide}`} style={variablesOf(look)}>
      {heading && <h2 className={styles.title}>{heading}</h2>}
      {groups.length > 1 && (
        <Choices className={styles.tabs} role="tablist">
          {groups.map(({ kind }, index) => (
            <button
              key={kind}
              type="button"
              role="tab"
              aria-selected={index === selected}
              className={styles.tab}
              onClick={() => setChosen(index)}
            >
              <AppIcon icon={toolMenuIconFor(kind)} size={look.tabIconSize ?? 26} label="" />
              <span>{toolNameFor(kind)}</span>
            </button>
          ))}
        </Choices>
      )}
      <div key={groups[selected]!.kind} className={styles.tools} role={groups.length > 1 ? 'tabpanel' : undefined}>
        {groups[selected]!.tools.map((kind) => (
          <button key={kind} type="button" className={styles.tool} onClick={() => openTool(kind)}>
            <span className={styles.circle}>
              <AppIcon icon={toolMenuIconFor(kind)} size={look.toolIconSize ?? (portrait ? 26 : 32)} label="" />
            </span>
            <span className={styles.label}>{toolNameFor(kind)}</span>
          </button>
        ))}
      </div>
    </section>
  )
}
