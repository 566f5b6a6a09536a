import { platform, service } from '@/app/environment'
import type { JobKind } from '@/app/jobKind'
import { runWithCreditCheck } from '@/credits/creditCheck'
import { creditPriceFor, priceOf } from '@/credits/prices'
import type { TimelineItem } from '@/engine/film/film'
import { filmFilePath, mediumOf, versionFolder } from '@/engine/film/filmFiles'
import { type ChangeNote, newVersions, type WishForLater } from '@/gui_editor_video/changing/newVersions'
import { askForRefusals, type Refusals, refused } from '@/gui_editor_video/changing/refusals'
import { isSentWhole, writePart } from '@/gui_editor_video/changing/sendPart'
import { writeFrame } from '@/gui_editor_video/changing/widen'
import { type FilePart, fileEnd, sentClip } from '@/gui_editor_video/film/edits/changePart'
import { drawnInto } from '@/gui_editor_video/film/edits/replace'
import { filmResults } from '@/gui_editor_video/results/FilmResults'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { changeNote } from '@/gui_editor_video/session/filmFiles'
import { startLateJob } from '@/jobs/lateResults'
import type { TrackedJobRequest } from '@/jobs/runJob'
import { ValueNotifier } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

/** What is asked for, beside the clip. */
export interface ClipWish extends WishForLater, Pick<TrackedJobRequest, 'steps' | 'parameters' | 'order'> {
  /** One of the jobs that make new versions. */
  readonly kind: JobKind
  /** The id of a template that some clips would be spoilt in. */
  readonly template?: string
  /** What goes from the clip. A mark is followed from its second of the file on; without one it stands still, as a title does. */
  readonly marks?: readonly { readonly second?: number; readonly mask: Blob }[]
  /** Only this part of what is sent changes; without it everything. */
  readonly within?: FilePart
}

/** Sends a part of a clip's file away. What of the clip lies outside of it stays as it is. */
export async function changeClip(
  session: FilmSession,
  item: TimelineItem,
  part: FilePart,
  wish: ClipWish,
): Promise<void> {
  const { files } = platform()
  const { kind, template, prompt, isOwnPrompt, keepsPictures, around, marks = [], within, told, ...request } = wish
  const newVersion = await session.media.newVersion(item)
  const drawn = kind === 'aiVideoEdit' ? drawnInto(item) : undefined
  const note: ChangeNote = {
    ...sentClip(session.kept, item),
    part,
    newVersion,
    ...{ prompt, isOwnPrompt, keepsPictures, around, drawn, told },
  }
  const place = versionFolder(item, newVersion)
  await filmResults(session).start(newVersions, place + changeNote, note, async (outputPath) => {
    const folder = session.procFolder + place
    const isWhole = !around && isSentWhole(item, part) && !Object.keys(drawn ?? {}).length
    const sent = isWhole
      ? filmFilePath(session.procFolder, mediumOf(item))
      : folder + (around ? 'sent.png' : 'sent.mp4')
    const write = () => (around ? writeFrame(session, item, around, sent) : writePart(session, item, part, sent, drawn))
    const job = {
      video: !around,
      uploads: {
        [around ? 'image.png' : 'video.mp4']: sent,
        ...Object.fromEntries(marks.map((_, at) => [`${maskName(at)}.png`, `${folder}${maskName(at)}.png`])),
      },
      prepare: isWhole
        ? undefined
        : async () => {
            if (!files.has(sent)) await write()
          },
    }
    for (const [at, { mask }] of marks.entries()) await files.write(`${folder}${maskName(at)}.png`, mask)
    if (template) {
      // Nobody waits for what they cannot pay.
      const price = { ...creditPriceFor(kind), price: priceOf({ kind, ...request.order }) }
      const look = { ...job, outputPath: `${folder}refusals.json` }
      const refusal = await runWithCreditCheck(kind, () => refusalOf(session, note, template, look), price)
      if (refusal) throw refused(refusal)
    }
    const whole = isWhole ? { from: 0, to: fileEnd(item) } : part
    const parameters = {
      ...request.parameters,
      ...followedMarks(marks, whole.from),
      ...(marks.length > 0 && within && partWithin(whole, within)),
    }
    await startLateJob(kind, { ...request, ...job, parameters, outputPath })
    if (!isWhole) await files.remove(sent)
  })
}

/** What stays of the tools that change clips while they are closed. */
const memories = service(
  () => new WeakMap<FilmSession, { draft: ValueNotifier<string>; refusals: Map<string, Refusals> }>(),
)
function memoryOf(session: FilmSession) {
  const memory = memories().get(session) ?? { draft: new ValueNotifier(''), refusals: new Map() }
  memories().set(session, memory)
  return memory
}

/** What somebody types to ask for a change. */
export const draftOf = (session: FilmSession): ValueNotifier<string> => memoryOf(session).draft

/** Each part of a clip is looked at once. */
async function refusalOf(
  session: FilmSession,
  { medium, version, part }: ChangeNote,
  template: string,
  look: Parameters<typeof askForRefusals>[0],
): Promise<string | undefined> {
  const known = memoryOf(session).refusals
  const key = [medium, version, part.from, part.to].join()
  const refusals = known.get(key) ?? (await askForRefusals(look))
  if (refusals) known.set(key, refusals)
  return refusals?.[template]
}

/** What the backend calls the marks that are sent with a clip. */
export const maskName = (at: number): string => `mask${at || ''}`

/** The marks as the backend reads them, by seconds of the file that is sent. */
function followedMarks(marks: NonNullable<ClipWish['marks']>, from: number) {
  const followed = marks.flatMap(({ second }, at) =>
    second === undefined ? [] : { second: Math.max(0, second - from), mask: `user:${maskName(at)}` },
  )
  return followed.length ? { marks: followed } : {}
}

/** The part that changes, in shares of the file that is sent. */
function partWithin(whole: FilePart, { from, to }: FilePart) {
  const share = (second: number) => clamp((second - whole.from) / (whole.to - whole.from))
  return { start_pos: share(from), end_pos: share(to) }
}
