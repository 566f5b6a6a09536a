/*
 * Lets a person choose a look and then has the captions generated in it. The look lives in the
 * state of the controls; if the film has captions already, each change goes to them as well,
 * without generating anything. While captions are in work, the progress takes the place of the
 * controls, which are mounted anew afterwards and then find the captions of the film.
 */
import { useState } from 'react'
import { useUpright } from '@/editing/page/useUpright'
import { ApplyButtonBar } from '@/editing/panels/ApplyButtonBar'
import panels from '@/editing/panels/panels.module.css'
import type { TextOverlayStyle } from '@/engine/film/film'
import { captionResults } from '@/gui_editor_video/captions/captionResults'
import { generateCaptions } from '@/gui_editor_video/captions/generateCaptions'
import { setCaptionLook } from '@/gui_editor_video/film/edits/captions'
import styles from '@/gui_editor_video/panels/text/TextPanel.module.css'
import { TextStyles } from '@/gui_editor_video/panels/text/TextStyles'
import { loadTextCatalogue, ratioIn, type TextCatalogue } from '@/gui_editor_video/panels/text/textCatalogue'
import { ClipInWork, useWorkOnFilm } from '@/gui_editor_video/results/ClipInWork'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { useTexts } from '@/l10n/useTexts'

/** Writes what is said in the film over it, in a look of the person's choice. */
export function Panel() {
  const catalogue = useLoaded(loadTextCatalogue, [])
  const work = useWorkOnFilm(captionResults)
  if (work) return <ClipInWork work={work} />
  return catalogue ? <CaptionControls catalogue={catalogue} /> : <ProgressRing className={panels.waiting} />
}

function CaptionControls({ catalogue }: { catalogue: TextCatalogue }) {
  const session = useFilmSession()
  const texts = useTexts('video')
  const { workingOnYourVideo } = useTexts('io')
  const upright = useUpright()
  // Looked up once, when the controls open. Later changes need only its `clipId`, and its text is
  // where the state begins.
  const [old] = useState(() => session.shown.value.textClips.find(({ captionCues }) => captionCues))
  const [text, setText] = useState<TextOverlayStyle>(
    old?.text ?? { assetPath: catalogue.presets[0]?.filePath ?? '', customText: '' },
  )
  const change = (changes: Partial<TextOverlayStyle>) => {
    // Both the state and the film get `next`, since `text` keeps the former look until the next
    // render.
    const next = { ...text, ...changes }
    setText(next)
    // Those that are there already show it at once.
    if (old) session.preview((film) => setCaptionLook(film, old.clipId, next))
  }
  const write = () => {
    // Only the look goes along. The words are left out, because captions get theirs from what is
    // said in the film.
    const { customText: _, ...look } = text
    // The ratio belongs to the asset of the look, so it is read from the catalogue at the moment
    // of writing.
    const ratio = ratioIn(catalogue, look.assetPath)
    void runWithBusyIndicator(() => generateCaptions(session, look, ratio), { label: workingOnYourVideo })
  }
  return (
    <div className={`${styles.captions} ${upright ? styles.low : ''}`}>
      <TextStyles catalogue={catalogue} text={text} onChange={change} />
      <div className={styles.write}>
        <ApplyButtonBar kind="captions" label={texts.writeCaptions} disabled={!text.assetPath} onApply={write} />
      </div>
    </div>
  )
}
