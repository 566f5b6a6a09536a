import type { Engine } from '@/engine/engine'
import { openMovingSamples } from '@/engine/film/moving/sampleClient'
import { developPhoto } from '@/engine/looks/developPhoto'
import { openLivePhoto } from '@/engine/looks/livePhoto'
import { openViewfinder } from '@/engine/looks/viewfinder'
import { mediaQuestions, openThumb, runMediaJob } from '@/engine/media/mediaClient'
import { openVision } from '@/engine/vision/visionClient'
import type { Files } from '@/platform/files'

const films = () => import('@/engine/film/filmClient')

/** The one door to the engines. Each starts its worker when it is first needed. */
export function openEngine(files: Files): Engine {
  const vision = openVision(files)
  return {
    vision,
    openFilmPlayer: async () => (await films()).openFilmPlayer(files),
    writeFilm: async (film, folder, path, settings, watch = {}) =>
      (await films()).writeFilm(files, film, folder, path, settings, watch),
    openClipPlayer: async () => (await films()).openClipPlayer(files),
    writeClip: async (clip, path, settings, watch = {}) =>
      (await films()).writeClip(files, clip, path, settings, watch),
    openLivePhoto,
    openViewfinder: () => openViewfinder(vision),
    developPhoto,
    probe: (path) => mediaQuestions.probe(path),
    openThumb,
    openMovingSamples,
    runAudioJob: async (job, watch = {}) => ({
      samples: await runMediaJob(files, 'outPath' in job ? job.outPath : null, watch, (calls, port) =>
        calls.sound(job, port),
      ),
    }),
  }
}
