import { engine, platform, service } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { SharedRuns } from '@/app/logging/serialQueue'
import type { VoiceEffectName } from '@/engine/audio/voiceEffects'
import { itemsIn, type TimelineItem } from '@/engine/film/film'
import { filmFilePath } from '@/engine/film/filmFiles'
import { filteredSoundPath } from '@/gui_editor_video/clipPaths'
import { withoutEffectFile } from '@/gui_editor_video/film/edits/sound'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { itemName } from '@/gui_editor_video/timeline/itemNames'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { textsOf } from '@/l10n/useTexts'
import type { Stop } from '@/platform/notifier'

const making = service(() => new SharedRuns<string>())

/** Makes what a voice effect makes of a sound, unless it is there. Ends with the film's session, or when it is given up. */
export async function makeEffectFile(
  { procFolder, operations }: FilmSession,
  item: TimelineItem,
  effect: string,
  given?: AbortSignal,
): Promise<void> {
  const [inPath, outPath] = [item.originalAudioFilePath!, filteredSoundPath(item, effect)].map((path) =>
    filmFilePath(procFolder, path),
  ) as [string, string]
  if (platform().files.has(outPath)) return
  const job = { op: 'effect', inPath, outPath, effect: effect as VoiceEffectName } as const
  const work = () =>
    operations.run((over) => engine().runAudioJob(job, { signal: given ? AbortSignal.any([given, over]) : over }))
  await making().run(outPath, work, given)
}

/** Ends once no effect is on its way any more, also none that was confirmed before it was there. */
export async function effectsMade(): Promise<true> {
  await making().idle()
  // Whoever waits for an effect puts it into the film first.
  await new Promise((done) => setTimeout(done))
  return true
}

/** A replaced sound, and one whose file was lost, gets its effect again. */
export function keepEffectFiles(session: FilmSession): Stop {
  const tried = new Set<string>()
  const look = () => {
    for (const item of itemsIn(session.kept, 'sounds')) {
      const { audioFilter, originalAudioFilePath } = item
      if (!audioFilter || !originalAudioFilePath) continue
      const path = filteredSoundPath(item, audioFilter)
      if (tried.has(path) || platform().files.has(session.procFolder + path)) continue
      tried.add(path)
      makeEffectFile(session, item, audioFilter).catch((error) => {
        if (session.operations.over.aborted) return
        logWarning(`${audioFilter} cannot be heard in ${item.clipId}`, error)
        session.media.amend((film) => withoutEffectFile(film, path))
        void showMessageBar(textsOf('video').playsWithoutEffect({ name: itemName(item) }))
      })
    }
  }
  look()
  return session.changes.listen(look)
}
