import type { Stop } from '@/platform/notifier'
import '@/gui_widgets/theme/fonts.css'
import '@/gui_widgets/theme/base.css'
import { cssColor } from '@/gui_widgets/theme/color'
import { type Brightness, colorRoles, palettes } from '@/gui_widgets/theme/palette'
import { fontFamily, rem, textStyles } from '@/gui_widgets/theme/textStyles'
import { themeMode } from '@/gui_widgets/theme/theme'

/** Writes both themes into the document once, and keeps its root on the theme that `themeMode` names. */
export function showTheme(root: HTMLElement = document.documentElement): Stop {
  if (!document.getElementById('theme')) {
    const style = document.createElement('style')
    style.id = 'theme'
    style.textContent = themeCss()
    document.head.append(style)
  }
  const show = (mode: Brightness) => {
    root.dataset.theme = mode
    root.style.colorScheme = mode
    document.querySelector('meta[name="theme-color"]')?.setAttribute('content', cssColor(palettes[mode].panel))
  }
  show(themeMode().value)
  return themeMode().listen(show)
}

const variable = (name: string) => `--${name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)}`

// In a layer of its own: any rule of a component wins over it, whatever the order in which styles load.
function themeCss(): string {
  const rules: string[] = []
  for (const { brightness, ...colors } of Object.values(palettes)) {
    const values = Object.entries(colors).map(([slot, color]) => `${variable(slot)}:${cssColor(color)}`)
    rules.push(`[data-theme=${brightness}]{${values.join(';')};--text-base:var(--ink);color:var(--ink)}`)
  }
  const roles = Object.entries(colorRoles).map(([role, slot]) => `${variable(role)}:var(${variable(slot)})`)
  rules.push(`[data-theme]{${roles.join(';')}}`)
  // The accent as a text or icon: the dark theme's is too deep to be read on its pages.
  rules.push('[data-theme=light]{--accent-ink:var(--accent)}[data-theme=dark]{--accent-ink:var(--ink-deep)}')
  rules.push(`:root{--font:'${fontFamily}',system-ui,'Noto Sans',sans-serif}`)
  for (const [name, { size, weight, muted }] of Object.entries(textStyles)) {
    const color = muted ? ';color:color-mix(in srgb,currentcolor 80%,transparent)' : ''
    rules.push(`.${name}{font-size:${rem(size)};font-weight:${weight}${color}}`)
  }
  return `@layer theme{${rules.join('')}}`
}
