import { platform } from '@/app/environment'
import { isJsonObject } from '@/app/json'
import { logWarning } from '@/app/logging/log'
import { spokenAt } from '@/engine/film/times'
import { groupCaptionLines, missesWords, parseCaptionCues } from '@/gui_editor_video/captions/captionLines'
import { addCaptions, type CaptionLook } from '@/gui_editor_video/film/edits/captions'
import type { Heard } from '@/gui_editor_video/film/spokenWords'
import type { ResultKind, ResultNote } from '@/gui_editor_video/results/resultKind'
import { captionsNote } from '@/gui_editor_video/session/filmFiles'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { textsOf } from '@/l10n/useTexts'
import { folderOf, nameOf } from '@/platform/filePaths'

export interface CaptionsNote extends ResultNote {
  /** The film as it was listened to: clips may lie elsewhere by the time that their words are known. */
  readonly heard: Heard
  readonly look: CaptionLook
  /** The width of the look's box for its height. */
  readonly ratio: number
}

/** So long a line stays after its last word, in seconds, if the next one isn't due. */
const after = 0.4

/** What is said in the film, line by line. */
export const captionResults: ResultKind<CaptionsNote> = {
  jobs: ['captions'],
  working: 'video.writingCaptionsLong',
  closes: ['captions'],
  isNote: (path) => nameOf(path) === captionsNote,
  read(json) {
    const { heard, look, ratio } = json
    if (!isJsonObject(heard) || !isJsonObject(look) || typeof ratio !== 'number')
      throw new TypeError('A field is missing')
    return json as unknown as CaptionsNote
  },
  clipsOf: ({ videoClips }) => videoClips,
  resultOf: (path) => `${folderOf(path)}/subtitle.json`,
  // Coming twice they take their own place.
  isIn: () => false,

  async open({ procFolder }, { heard, look, ratio }, result) {
    const text = new TextDecoder().decode(await platform().files.read(procFolder + result))
    const lines = groupCaptionLines(parseCaptionCues(text)).map((line) => ({ ...line, endSec: line.endSec + after }))
    if (missesWords(text)) void showMessageBar(textsOf('video').captionsMissWords, { maxLines: 6 })
    return (film) => addCaptions(film, heard, lines, look, ratio)
  },

  /** The line where the person looks, or the first one. It stands there whole until the film goes on. */
  show(session) {
    const captions = session.kept.textClips.find(({ captionCues }) => captionCues)
    if (!captions) return
    session.selected.value = captions.clipId
    session.written.value = spokenAt(captions, session.settle())?.overlayId ?? null
  },

  settle: ({ procFolder }, path) => platform().files.remove(procFolder + folderOf(path)),
  drop: ({ procFolder }, path) => platform().files.remove(procFolder + folderOf(path)),
  failed: (_note, error) => logWarning('Error applying captions', error),
}
