/*
 * Offers sliders for the shape of a face and previews them on the face chosen in `FaceToolPanel`.
 * The options are built as one flat list in which each entry carries its group, then filtered by
 * what the face's traits allow. `TuneAdjustPanel` hands back the adjustments, and these go to the
 * session as a single `sculptFace` preview.
 */
import type { FaceShape } from '@/engine/vision/face/sculpt'
import { FaceToolPanel } from '@/gui_editor/panels/FaceToolPanel'
import { type Adjustment, type Adjustments, TuneAdjustPanel } from '@/gui_editor/panels/TuneAdjustPanel'
import { useSession } from '@/gui_editor/session/useSession'
import { useTexts } from '@/l10n/useTexts'

/**
 * Ties the codes to the engine's face shape, so a misspelt one does not compile. Odd spellings
 * such as `eyesSeperation` therefore have to stay as they are in that type.
 */
type Code = keyof FaceShape

/**
 * Hidden alone when the eyes are closed but the lids can be seen.
 */
const gaze: readonly Code[] = ['eyesBallHor', 'eyesBallVer']
/**
 * Hidden together when the lids cannot be seen either. An eye option added to the list below has
 * to be added here too, or it stays on offer behind dark glasses. The eyebrows are not part of it
 * and remain.
 */
const eyes: readonly Code[] = ['eyesSize', 'eyesVerSize', 'eyesSeperation', 'eyesAngle', ...gaze]

/** The shape of a face and its parts. */
export function Panel() {
  const session = useSession()
  const common = useTexts('common')
  const editor = useTexts('editor')
  // Turns short rows into adjustments that all run from -50 to 50. The third entry of a row names
  // the icon, and without one the code serves as its name: `lipsSize` uses the icon `lipsSize`,
  // while `earsSize` has to name `earSize`.
  const grouped = (group: string, options: readonly (readonly [Code, string, icon?: string])[]) =>
    options.map(([key, label, icon = key]): Adjustment<Code> => ({ key, label, icon, group, min: -50, max: 50 }))
  // The order here is the order in which the options are passed on. Labels such as `editor.size`
  // appear in several groups, so only the code tells two options apart.
  const options = [
    ...grouped(editor.face, [
      ['faceForeheadSize', editor.forehead, 'faceForeheadVerSize'],
      ['faceCheekboneSize', editor.cheekbone],
      ['faceHorSize', editor.faceWidth],
      ['faceChinVerSize', editor.chin],
      ['faceChinSize', editor.jaw, 'faceChinHorSize'],
    ]),
    ...grouped(common.lips, [
      ['lipsVerPos', editor.position],
      ['lipsSize', editor.size],
      ['lipsUpperSize', common.upper],
      ['lipsLowerSize', editor.lower],
      ['lipsSmile', editor.smile],
    ]),
    ...grouped(editor.nose, [
      ['noseHorSize', editor.width],
      ['noseVerSize', common.length],
      ['noseBridgeHorSize', editor.bridge, 'noseBridge'],
      ['noseTipHorSize', editor.tipWidth, 'noseCartilageSize'],
      ['noseTipVerSize', editor.tipHeight],
      ['noseHoleSize', editor.hole],
    ]),
    ...grouped(editor.eyebrows, [
      ['eyebrowVerPos', editor.position],
      ['eyebrowSeperation', editor.distance],
      ['eyebrowAngle', editor.angle],
      ['eyebrowVerSize', editor.thickness],
      ['eyebrowMidPos', editor.lift],
    ]),
    ...grouped(common.eyes, [
      ['eyesSize', editor.size],
      ['eyesVerSize', editor.height],
      ['eyesSeperation', editor.distance],
      ['eyesAngle', editor.angle],
      ['eyesBallHor', editor.lookAside, 'irisHorizontal'],
      ['eyesBallVer', editor.lookUp, 'irisVertical'],
    ]),
    // Only the photos of a collage offer the ears.
    ...(session.options.isProject
      ? []
      : grouped(editor.ears, [
          ['earsSize', editor.size, 'earSize'],
          ['earsRotation', editor.angle, 'earRotate'],
        ])),
    ...grouped(common.rotate, [
      ['rotationHorizontal', editor.horizontal],
      ['rotationVertical', editor.vertical],
    ]),
  ]
  return (
    <FaceToolPanel>
      {(face, traits) => {
        // Dark glasses leave nothing to change, and closed eyes do not look aside.
        const hidden = traits?.eyes === false ? (traits.lids ? gaze : eyes) : []
        // Gets the whole shape, not just the slider that moved. With no adjustment left in it, the
        // preview is withdrawn instead of sending an empty shape.
        const change = (shape: Adjustments<Code>) =>
          session.preview(Object.keys(shape).length ? ['sculptFace', face, shape] : null)
        return (
          <TuneAdjustPanel
            options={options.filter(({ key }) => !hidden.includes(key))}
            initial="faceForeheadSize"
            onChange={change}
          />
        )
      }}
    </FaceToolPanel>
  )
}
