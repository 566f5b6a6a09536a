/*
 * Turns a strength chosen for a face into a 'whitenTeeth' edit that names both the face and the
 * strength.
 */
import { FaceToolPanel } from '@/gui_editor/panels/FaceToolPanel'
import { StrengthPanel } from '@/gui_editor/panels/StrengthPanel'
import { useTexts } from '@/l10n/useTexts'

export function Panel() {
  const { whiten } = useTexts('common')
  return (
    <FaceToolPanel needs="teeth">
      {(face) => <StrengthPanel label={whiten} edit={(strength) => ['whitenTeeth', face, strength]} />}
    </FaceToolPanel>
  )
}
