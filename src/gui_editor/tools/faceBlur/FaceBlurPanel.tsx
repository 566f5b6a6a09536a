/*
 * Hands the faces picked in one panel to a strength panel, which turns a strength into one
 * blurFaces edit for all of them.
 */
import { FacePickerPanel } from '@/gui_editor/panels/FacePickerPanel'
import { StrengthPanel } from '@/gui_editor/panels/StrengthPanel'
import { useTexts } from '@/l10n/useTexts'

/** Makes faces unrecognisable. */
export function Panel() {
  const { blur } = useTexts('common')
  return (
    <FacePickerPanel many>
      {(faces) => <StrengthPanel label={blur} edit={(strength) => ['blurFaces', faces, strength]} />}
    </FacePickerPanel>
  )
}
