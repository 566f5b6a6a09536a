import { type ComponentProps, type KeyboardEvent, useEffect, useRef } from 'react'

interface ChoicesProps extends ComponentProps<'div'> {
  /** Its buttons are a "tab" with `aria-selected`, or a "radio" with `aria-checked`. */
  role: 'tablist' | 'radiogroup'
}

/**
 * A row of tabs or options of which one is chosen. The tab key stops only at the chosen one; arrow keys, Home and End choose
 * another.
 */
export function Choices({ role, ...rest }: ChoicesProps) {
  const row = useRef<HTMLDivElement>(null)
  // After every render: whatever draws a new choice draws this row too.
  useEffect(() => {
    const all = buttonsOf(row.current!)
    const chosen = all.find((one) => one.matches('[aria-selected=true], [aria-checked=true]')) ?? all[0]
    for (const one of all) one.tabIndex = one === chosen ? 0 : -1
  })
  const move = (event: KeyboardEvent<HTMLElement>) => {
    const all = buttonsOf(event.currentTarget)
    const from = all.indexOf(event.target as HTMLElement)
    const to = from < 0 ? null : placeAfter(event, from, all.length, role === 'radiogroup')
    if (to === null) return
    event.preventDefault()
    all[to]!.focus()
    all[to]!.click()
  }
  // biome-ignore lint/a11y/noStaticElementInteractions: its role is one of the two above
  return <div {...rest} ref={row} role={role} onKeyDown={move} />
}

const buttonsOf = (row: HTMLElement) => [
  ...row.querySelectorAll<HTMLElement>(':is([role=tab], [role=radio]):not(:disabled)'),
]

function placeAfter(event: KeyboardEvent<HTMLElement>, from: number, count: number, upAndDown: boolean): number | null {
  const forwards = getComputedStyle(event.currentTarget).direction === 'rtl' ? 'ArrowLeft' : 'ArrowRight'
  const { key } = event
  if (key === 'Home') return 0
  if (key === 'End') return count - 1
  if (key === forwards || (upAndDown && key === 'ArrowDown')) return (from + 1) % count
  if (key === 'ArrowLeft' || key === 'ArrowRight' || (upAndDown && key === 'ArrowUp')) return (from - 1 + count) % count
  return null
}
