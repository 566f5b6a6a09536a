/*
 * Lets a user tick any number of tiles and then continue with the choice. The chosen indexes live
 * in a set that is replaced on each toggle, and callers receive them as sorted arrays: once at the
 * start, after each toggle and on continuing. Separately, a clock brings the tiles in one after
 * another by writing to their elements, without touching the state.
 */
import { useEffect, useRef, useState } from 'react'
import { useClock } from '@/gui_widgets/animated/clock'
import { easeOut } from '@/gui_widgets/animated/curves'
import styles from '@/gui_widgets/animated/MultiSelect.module.css'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { clamp } from '@/platform/numbers'

export interface MultiSelectItem {
  thumb: string
  caption: string
  title: string
}

export interface MultiSelectProps {
  items: readonly MultiSelectItem[]
  /**
   * Read once, when the component mounts; later changes have no effect. Indexes outside the list
   * are dropped.
   */
  initialSelected: readonly number[]
  continueLabel: string
  ctaLabelColor: string
  onContinue: ((selected: number[]) => void) | undefined
  onToggle: ((index: number, selected: boolean) => void) | undefined
  onSelection: ((selected: number[]) => void) | undefined
  accent: string
  tileColor: string
  tileRadius: number
  gap: number
  captionColor: string
  titleColor: string
  /**
   * Drawn as a ring around a tile that is not chosen; undefined gives a faint white one.
   */
  borderColor: string | undefined
  glowColor: string
  color0: string
  color1: string
  thumbRadius: number
  /** Keeps the button over the lower end of the list. */
  pinnedCta: boolean
  ctaFadeColor: string
  ctaShadow: string | undefined
}

const staggerMs = 60
const restMs = 450
/**
 * Five tiles take 5 * 60 + 450 = 750 milliseconds.
 */
export const entranceMs = (count: number): number => count * staggerMs + restMs

/** How far tile `index` of `count` has come in at `t` of the entrance. */
export function tileEntrance(t: number, index: number, count: number): number {
  // A single tile has no other to wait for and uses the whole entrance.
  if (count < 2) return easeOut(t)
  const total = entranceMs(count)
  // Each tile starts later by its stagger, and all take equally long. With five tiles, tile 2
  // starts at 120 / 750 = 0.16 and needs 1 - 240 / 750 = 0.68, so it arrives at 0.84. The last one
  // starts at 0.32 and arrives exactly at 1. Before its start, clamp holds a tile at the
  // beginning.
  return easeOut(clamp((t - (index * staggerMs) / total) / (1 - ((count - 1) * staggerMs) / total)))
}

/**
 * A set keeps the order of ticking, so the indexes are put in order here. The comparison is needed
 * because the default one sorts as text and puts 10 before 2.
 */
const sorted = (selected: ReadonlySet<number>) => [...selected].toSorted((a, b) => a - b)

/** Tiles to tick on and off, and a button that appears once something is chosen. */
export function MultiSelect(props: MultiSelectProps) {
  const { items, pinnedCta, color0, color1, onSelection } = props
  const host = useRef<HTMLDivElement>(null)
  // Holds the elements by index, for the entrance to style directly.
  const tiles = useRef<(HTMLButtonElement | null)[]>([])
  const [selected, setSelected] = useState<ReadonlySet<number>>(
    () => new Set(props.initialSelected.filter((index) => index >= 0 && index < items.length)),
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, for the choice that it starts with
  useEffect(() => onSelection?.(sorted(selected)), [])

  useClock(host, { durationMs: entranceMs(items.length) }, (t) => {
    for (const [index, tile] of tiles.current.entries()) {
      if (!tile) continue
      const share = tileEntrance(t, index, items.length)
      tile.style.opacity = `${share}`
      // A tile at a share of 0.5 stands 9 pixels below its place. Once it has arrived the
      // transform is removed altogether.
      tile.style.transform = share < 1 ? `translateY(${(1 - share) * 18}px)` : ''
    }
  })

  const toggle = (index: number) => {
    // A copy, since React compares state by identity and would not render for a set changed in
    // place.
    const next = new Set(selected)
    // The delete returns false when the index was not in the set, and only then is it added.
    if (!next.delete(index)) next.add(index)
    setSelected(next)
    // Both callbacks are given the new choice, as selected still holds the old one until the next
    // render. The single change is reported before the whole choice.
    props.onToggle?.(index, next.has(index))
    onSelection?.(sorted(next))
  }

  const gradient = `linear-gradient(to right, ${color0}, ${color1})`
  // One button for two places. Pinned, it stays mounted and is inert while nothing is chosen;
  // otherwise it is mounted below the list only while something is.
  const button = (
    <button
      type="button"
      className={styles.cta}
      inert={selected.size === 0}
      style={{
        background: gradient,
        color: props.ctaLabelColor,
        boxShadow: props.ctaShadow && `0 10px 30px ${props.ctaShadow}`,
      }}
      onClick={() => props.onContinue?.(sorted(selected))}
    >
      {props.continueLabel}
    </button>
  )
  return (
    <div ref={host} className={styles.column}>
      <div className={styles.list} style={{ gap: props.gap, paddingBlock: `4px ${pinnedCta ? 120 : 4}px` }}>
        {items.map((item, index) => {
          // Drives the checked state for assistive technology, the ring with its glow, and the
          // size of the tick together.
          const on = selected.has(index)
          return (
            // biome-ignore lint/a11y/useSemanticElements: a tile holds more than a box to tick
            <button
              key={index}
              ref={(tile) => {
                // React passes null when a tile goes away, which is why the entrance skips empty
                // places.
                tiles.current[index] = tile
              }}
              type="button"
              role="checkbox"
              aria-checked={on}
              className={styles.tile}
              style={{
                background: props.tileColor,
                borderRadius: props.tileRadius,
                boxShadow: on
                  ? `inset 0 0 0 1.5px ${props.accent}, 0 0 16px ${props.glowColor}`
                  : `inset 0 0 0 1px ${props.borderColor ?? 'rgb(255 255 255 / 6%)'}, 0 0 16px transparent`,
              }}
              onClick={() => toggle(index)}
            >
              <span className={styles.thumb}>
                <MediaImage src={item.thumb} fit="cover" radius={props.thumbRadius} />
                <span
                  className={styles.check}
                  style={{ background: gradient, borderColor: props.tileColor, scale: on ? '1' : '0' }}
                >
                  ✓
                </span>
              </span>
              <span className={styles.texts}>
                <span className={styles.caption} style={{ color: props.captionColor }}>
                  {item.caption}
                </span>
                <span className={styles.title} style={{ color: props.titleColor }}>
                  {item.title}
                </span>
              </span>
            </button>
          )
        })}
      </div>
      {pinnedCta ? (
        <div
          className={styles.strip}
          style={{
            background: `linear-gradient(color-mix(in srgb, ${props.ctaFadeColor} 0%, transparent), ${props.ctaFadeColor} 42%)`,
          }}
        >
          {button}
        </div>
      ) : (
        selected.size > 0 && <div className={styles.below}>{button}</div>
      )}
    </div>
  )
}
