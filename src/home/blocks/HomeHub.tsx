/*
 * Draws the main feature buttons, in a scrolling or wrapping arrangement left to `TileRow` in
 * portrait and to the `wide` style otherwise. The onboarding variant decides through `hubOrder`
 * which buttons appear and in what order, and `hubButtons` supplies the icon and action of each.
 */
import { usePortraitLayout } from '@/app/screen'
import { remoteConfig } from '@/app/storage/remoteConfig'
import { KitText } from '@/gui_widgets/controls/KitText'
import { TileRow } from '@/gui_widgets/controls/TileRow'
import { assetUrl } from '@/gui_widgets/images/svgAsset'
import { useColorScheme } from '@/gui_widgets/theme/theme'
import styles from '@/home/blocks/HomeHub.module.css'
import { homeActions } from '@/home/homeActions'
import { type HubButton, hubButtons, hubOrder } from '@/home/hub'
import { ShowcaseAnchor } from '@/home/showcaseAnchors'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import { readHomeOnboardingVariant } from '@/remote_ui/popups/popupTexts'

/** The main features side by side. */
export function HomeHub() {
  const portrait = usePortraitLayout()
  const { brightness } = useColorScheme()
  const common = useTexts('common')
  // Some buttons are switched on from afar.
  useValue(remoteConfig().ready)
  const { oldCam } = useTexts('vintagecam')
  const { styleTryOn } = useTexts('stylmo')
  // The `Record` type demands a label for each `HubButton`, so adding a button without one fails
  // the type check.
  const labels: Readonly<Record<HubButton, string>> = {
    edit: common.editPhoto,
    cutVideo: common.cutVideo,
    aiPhoto: common.aiPhoto,
    aiCreate: common.aiCreate,
    aiVideoFilter: common.aiVideo,
    motion: common.motion,
    collage: common.collage,
    vintagecam: oldCam,
    stylmo: styleTryOn,
  }
  const buttons = hubOrder(readHomeOnboardingVariant()).map((name) => {
    // The icon is picked by the brightness of the colour scheme. What remains in `rest` shows
    // whether this button has an anchor.
    const { icons, action, ...rest } = hubButtons[name]
    const button = (
      <button key={name} type="button" className={styles.button} onClick={() => void homeActions()[action]!({})}>
        <img src={assetUrl(icons[brightness])} alt="" draggable={false} />
        <span className={styles.label}>
          <KitText mode="fit" minSize={9} maxLines={2} align="center">
            {labels[name]}
          </KitText>
        </span>
      </button>
    )
    // Only buttons with an anchor are wrapped. The key is repeated on the wrapper because React
    // looks for it on the outermost element of the list.
    return 'anchor' in rest ? (
      <ShowcaseAnchor key={name} anchor={rest.anchor}>
        {button}
      </ShowcaseAnchor>
    ) : (
      button
    )
  })
  return portrait ? <TileRow gap={12}>{buttons}</TileRow> : <div className={styles.wide}>{buttons}</div>
}
