import type { JobKind } from '@/app/jobKind'
import type { JsonObject } from '@/app/json'
import type { TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import type { SentClip } from '@/gui_editor_video/film/edits/changePart'
import type { FilmEdit, FilmSession } from '@/gui_editor_video/session/FilmSession'
import type { TextName } from '@/l10n/textSet'

/** Lies in the project for as long as a result is on its way: whatever becomes of the page, it finds its clip. */
export interface ResultNote {
  /** The tool that asked for it. */
  readonly tool?: JobKind
  /** The result is there, but its clip is not, and the person knows where it went. */
  readonly isMissed?: boolean
}

/** The same for the result of a single clip. */
export interface ClipNote extends ResultNote, SentClip {}

/** Something that jobs bring into a film. Everything between the tap and the film is the same for all of them. */
export interface ResultKind<N extends ResultNote = ResultNote> {
  readonly jobs: readonly JobKind[]
  /** The clips that it belongs to: while there are none, it waits. */
  clipsOf(film: VideoProjectDocument, note: N): readonly TimelineItem[]
  /** What somebody reads while it is on its way. */
  readonly working: TextName
  /** Tools that have nothing more to do once their result is in the film. */
  readonly closes?: readonly JobKind[]
  isNote(path: string): boolean
  /** Reads a note again, also one of an older version. Null for one whose result has come; throws when it is damaged. */
  read(json: JsonObject, path: string, film: VideoProjectDocument): N | null
  /** Where the backend's file comes to lie. */
  resultOf(path: string, note: N): string
  /** Whether the film has the result already. */
  isIn(film: VideoProjectDocument, note: N, result: string): boolean
  /** The clips that show it, for a result that can split one: who looks at that clip goes on to the right piece. */
  shownBy?(film: VideoProjectDocument, note: N): readonly TimelineItem[]
  /** The note after another result has come, for one that fits the clip also as it is by now. */
  goesAlong?(note: N, other: ResultNote): N
  /** Makes ready what brings the result into the film; null when the film was closed meanwhile. */
  open(session: FilmSession, note: N, result: string): Promise<FilmEdit | null>
  /** Shows it to whoever waited for it. */
  show?(session: FilmSession): void
  /** Everything is in the film. Called once, also when the page was killed before. */
  settle(session: FilmSession, path: string, note: N): Promise<void>
  /** Nothing comes any more. */
  drop(session: FilmSession, path: string, note: N): Promise<void>
  failed?(note: N, error: unknown): void
}
