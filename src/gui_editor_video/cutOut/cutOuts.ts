/*
 * Tells the film's results how to treat mattes: which files are their notes, which clips they
 * belong to, and how they get into the film. Note and matte lie side by side, and the path of one
 * gives the path of the other. `open` does the slow work for clips that have changed since the
 * start and returns a plain edit of the film. `settle` then marks the note as done, after which
 * `read` no longer offers it.
 */
import { platform } from '@/app/environment'
import { mediaItems, type TimelineItem } from '@/engine/film/film'
import { carryMattes, madeSince } from '@/gui_editor_video/changing/carryOver'
import type { ChangeNote } from '@/gui_editor_video/changing/newVersions'
import { type CutOutRecord, matteOf, readRecord } from '@/gui_editor_video/cutOut/cutOutRecord'
import { carriedTo } from '@/gui_editor_video/film/edits/carried'
import { itemsOfClip } from '@/gui_editor_video/film/edits/changePart'
import { setMatte } from '@/gui_editor_video/film/edits/cutOut'
import type { ResultKind } from '@/gui_editor_video/results/resultKind'

/** Mattes: grey films that tell who or what of a clip stands alone. */
export const cutOuts: ResultKind<CutOutRecord> = {
  jobs: ['backgroundImage'],
  working: 'video.cuttingOutOfClip',
  // Matches `cut_5.json`, but not masks such as `cut_5_0.png`.
  isNote: (path) => /\/cut_\d+\.json$/.test(path),
  read(json, path, film) {
    const record = readRecord(json, path, film)
    // A note that is done stays on disk for the sake of its marks, but nothing waits for it any
    // more.
    return record.isDone ? null : record
  },
  clipsOf: itemsOfClip,
  resultOf: matteOf,
  isIn: (film, _record, result) => mediaItems(film).some(({ cutOut }) => cutOut?.mattePath === result),
  // Follows a clip through its versions: a record of version 0 takes in a change from 0 to 1, and
  // through `later` then one from 1 to 2. Notes of another medium, or without a new version, leave
  // it as it is.
  goesAlong(record, other) {
    const { medium, version, later = [] } = record
    const { newVersion, ...changed } = other as Partial<ChangeNote>
    const isOfIt = changed.medium === medium && [version, ...later].includes(changed.version!)
    return isOfIt && newVersion !== undefined ? { ...record, later: [...later, newVersion] } : record
  },
  async open(session, record, mattePath) {
    const { rangeStartPos, rangeEndPos, version } = record
    const sent = { mattePath, rangeStartPos, rangeEndPos }
    /** For versions that show only a part of what was sent, or go on beyond its edges. */
    const moved = new Map<number, typeof sent>()
    // Pieces of a split clip can share a version, so a matte that was carried over for one serves
    // the others too.
    for (const item of itemsOfClip(session.kept, record)) {
      const made = moved.has(item.activeVersion) ? null : await madeSince(session, item, version)
      if (!made) continue
      const mattes = await carryMattes(session, [{ ...item, cutOut: { mattePath } }], made)
      const { cutOut } = carriedTo({ ...item, cutOut: sent }, made.carrying, mattes)
      if (cutOut?.mattePath) moved.set(item.activeVersion, { ...sent, ...cutOut })
    }
    const matteFor = ({ activeVersion }: TimelineItem) => moved.get(activeVersion) ?? sent
    // Looks for the clips in the film it is given, as that may have changed while `open` was
    // waiting. If none is left, the film comes back unchanged.
    return (film) => itemsOfClip(film, record).reduce((now, item) => setMatte(now, item.clipId, matteFor(item)), film)
  },
  settle: ({ procFolder }, path, record) =>
    platform().files.write(procFolder + path, JSON.stringify({ ...record, isDone: true })),
  async drop({ procFolder }, path) {
    const { files } = platform()
    // Note, matte and new masks begin with the same name. Masks taken over from an earlier matte
    // bear that one's name and stay.
    const own = procFolder + path.replace(/\.json$/, '')
    const folder = own.slice(0, own.lastIndexOf('/'))
    for (const entry of files.list(folder)) if (entry.path.startsWith(own)) await files.remove(entry.path)
  },
}
