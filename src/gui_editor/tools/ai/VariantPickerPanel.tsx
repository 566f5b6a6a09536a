import { useState } from 'react'
import { usePortraitLayout } from '@/app/screen'
import type { MediaItem } from '@/content/catalogue'
import { loadContentSections } from '@/content/contentFiles'
import { itemEnglishTitle } from '@/content/itemTitle'
import { ConfigItemStrip } from '@/editing/panels/ConfigItemStrip'
import { editorJobs } from '@/gui_editor/jobs/EditorJobs'
import { FacePickerPanel, type FacePlace } from '@/gui_editor/panels/FacePickerPanel'
import { useNeeded } from '@/gui_editor/panels/useNeeded'
import { useSession } from '@/gui_editor/session/useSession'
import { AiTool, ApplyThenAdjust, useOpenTool, useStart } from '@/gui_editor/tools/ai/AiTool'
import { choiceOf, flowRequest } from '@/gui_editor/tools/ai/requests'
import styles from '@/gui_editor/tools/ai/VariantPickerPanel.module.css'
import type { TemplateKind } from '@/jobs/flowKinds'
import { useValue } from '@/platform/notifier'

interface VariantsProps {
  kind: TemplateKind
  /** The folder of the tool's looks. */
  folder: string
  face?: FacePlace
}

/** Looks to choose from. Each starts from the picture that the tool was opened on: a second one takes the place of the first. */
function Variants({ kind, folder, face }: VariantsProps) {
  const jobs = editorJobs(useSession())
  const start = useStart(kind)
  const config = `packages/gui_editor/assets/${folder}/config.json`
  const { value: content, waiting } = useNeeded(() => loadContentSections(config), [config])
  const [chosen, setChosen] = useState<MediaItem | null>(null)
  const wish = { prompt: (chosen && itemEnglishTitle(chosen)) ?? '', face }
  const upright = usePortraitLayout()
  // What was chosen for the result is known once it shows.
  useValue(jobs.arriving)
  const applied = !chosen || jobs.choice === choiceOf(wish)
  if (!content) return waiting
  return (
    <>
      <ConfigItemStrip sections={content.sections} selected={chosen} onSelect={setChosen} />
      <div className={`${styles.next} ${upright ? styles.floats : ''}`} hidden={!chosen && !jobs.choice}>
        <ApplyThenAdjust
          key={jobs.choice}
          kind={kind}
          applied={applied}
          disabled={!chosen}
          onApply={() => start(() => flowRequest(kind, wish))}
        />
      </div>
    </>
  )
}

/** Where each tool's looks lie, and whether they are for one face. */
const tools: { readonly [kind in TemplateKind]?: { folder: string; onFace: boolean } } = {
  glass: { folder: 'glasses', onFace: true },
  hairVariant: { folder: 'hair', onFace: true },
  beardPaint: { folder: 'beard', onFace: true },
  dress: { folder: 'dress', onFace: true },
  skyPaint: { folder: 'skypaint', onFace: false },
  aiLighting: { folder: 'lights', onFace: false },
}

/** A tool whose looks come from a catalogue. */
export function Panel() {
  const kind = useOpenTool() as TemplateKind
  const { folder, onFace } = tools[kind]!
  return (
    <AiTool>
      {onFace ? (
        <FacePickerPanel>{([face]) => <Variants kind={kind} folder={folder} face={face} />}</FacePickerPanel>
      ) : (
        <Variants kind={kind} folder={folder} />
      )}
    </AiTool>
  )
}
