import { logError } from '@/app/logging/log'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { cssColor } from '@/gui_widgets/theme/color'
import type { SlotBuilder } from '@/remote_ui/widgets/types'

/** The icons that the layouts of the app's dialogs may place, and the kit's icon for each. */
const icons: Readonly<Record<string, string>> = { add: 'plus', folderOpen: 'folder' }

/** Fills the slot "icon" of those layouts. An unknown name leaves an empty place, and the dialog still opens. */
export const buildIconSlot: SlotBuilder = ({ name, size, color, label }) => {
  const side = typeof size === 'number' ? size : undefined
  const icon = typeof name === 'string' && Object.hasOwn(icons, name) ? icons[name] : undefined
  if (!icon) {
    const message = `dialogs layout names unknown icon "${name}"`
    logError(message, new RangeError(message))
    return <span style={{ display: 'block', width: side, height: side }} />
  }
  return (
    <AppIcon
      icon={icon}
      size={side}
      color={typeof color === 'number' ? cssColor(color) : undefined}
      label={typeof label === 'string' ? label : ''}
    />
  )
}
