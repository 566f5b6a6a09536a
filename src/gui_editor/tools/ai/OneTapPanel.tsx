/*
 * Shows a hint and an apply button for a tool that needs no choice, or only that of a face. The
 * kind of the open tool picks a row of the table, which names the hint and makes the request; a
 * row marked for a face goes through the face picker first.
 */
import { toolNameFor } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import type { EditorJobRequest } from '@/gui_editor/jobs/EditorJobs'
import { FacePickerPanel, type FacePlace } from '@/gui_editor/panels/FacePickerPanel'
import { AiTool, ApplyThenAdjust, useOpenTool, useStart } from '@/gui_editor/tools/ai/AiTool'
import styles from '@/gui_editor/tools/ai/AiTool.module.css'
import { beautifyRequest, enhanceRequest, flowRequest } from '@/gui_editor/tools/ai/requests'
import { useTexts } from '@/l10n/useTexts'

interface OneTapTool {
  hint: 'enhanceHint' | 'colorizeHint' | 'beautifyHint' | 'restoreHint' | 'retakeHint'
  request: (face?: FacePlace) => EditorJobRequest | Promise<EditorJobRequest>
  onFace?: boolean
}

/**
 * Each kind that opens this panel needs a row here, as OneTap reads it without a check.
 */
const tools: { readonly [kind in JobKind]?: OneTapTool } = {
  enhance: { hint: 'enhanceHint', request: enhanceRequest },
  beautify: { hint: 'beautifyHint', request: beautifyRequest },
  colorize: { hint: 'colorizeHint', request: () => flowRequest('colorize') },
  restoreOld: { hint: 'restoreHint', request: () => flowRequest('restoreOld') },
  retake: { hint: 'retakeHint', request: (face) => flowRequest('retake', { face }), onFace: true },
}

/** A tool that does one thing to the whole photo or to one face. */
export function Panel() {
  const kind = useOpenTool()
  return (
    <AiTool>
      {tools[kind]?.onFace ? (
        <FacePickerPanel>{([face]) => <OneTap kind={kind} face={face} />}</FacePickerPanel>
      ) : (
        <OneTap kind={kind} />
      )}
    </AiTool>
  )
}

/**
 * The request is made on the tap, with the face of the current render. For retake, a face at 0.5,
 * 0.25 is sent as 0.5000,0.2500, and no face as an empty string.
 */
function OneTap({ kind, face }: { kind: JobKind; face?: FacePlace }) {
  const texts = useTexts('editor')
  const start = useStart(kind)
  const { hint, request } = tools[kind]!
  return (
    <>
      <p className={styles.hint}>{texts[hint]}</p>
      <ApplyThenAdjust kind={kind} label={toolNameFor(kind)} onApply={() => start(() => request(face))} />
    </>
  )
}
