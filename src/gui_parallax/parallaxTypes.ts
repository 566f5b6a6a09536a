/*
 * Holds the table of camera movements behind the page's buttons. The clip of an entry picks the
 * example video and goes to the backend as the motion type, while its icon and label make the
 * button. The first entry is the one chosen at the start.
 */
import { kitIcon, type SvgAssetRef } from '@/gui_widgets/images/svgAsset'
import type { textsOf } from '@/l10n/useTexts'

/**
 * The name goes into the path as it stands: panDown gives assets/icons/panDown.svg in this
 * feature's package.
 */
const icon = (name: string): SvgAssetRef => ({ path: `assets/icons/${name}.svg`, package: 'gui_parallax' })

/** The ways that the camera can take in front of a photo. */
export const parallaxTypes = [
  { name: 'depth', clip: 'up_down', icon: icon('panDown'), label: 'cameraDown' },
  { name: 'depth2', clip: 'down_up', icon: icon('panUp'), label: 'cameraUp' },
  { name: 'depth3', clip: 'left_to_right', icon: icon('panRigth'), label: 'cameraToTheRight' },
  { name: 'depth4', clip: 'right_to_left', icon: icon('panLeft'), label: 'cameraToTheLeft' },
  { name: 'depth5', clip: 'zoom_in', icon: kitIcon('zoomIn'), label: 'cameraNearer' },
  { name: 'depth6', clip: 'zoom_out', icon: kitIcon('zoomOut'), label: 'cameraAway' },
  { name: 'depth7', clip: 'shake_side', icon: icon('panRigthLeft'), label: 'cameraFromSideToSide' },
  { name: 'depth8', clip: 'shake_up', icon: icon('panUpDown'), label: 'cameraUpAndDown' },
  { name: 'depth9', clip: 'circle', icon: icon('circle'), label: 'cameraInACircle' },
  { name: 'depth10', clip: 'circle_in', icon: icon('circleIn'), label: 'cameraInACircleNearer' },
  { name: 'depth11', clip: 'circle_out', icon: icon('circleOut'), label: 'cameraInACircleAway' },
] as const satisfies readonly {
  /**
   * Serves as the React key and as part of the button's id, so it has to be unique.
   */
  name: string
  /** Its example, and its name for the backend. */
  clip: string
  icon: SvgAssetRef
  /**
   * Only keys of the homepage texts are accepted, so a mistyped label does not compile.
   */
  label: keyof ReturnType<typeof textsOf<'homepage'>>
}[]
