import { createStillCompositor } from '@/engine/compositor/stillCompositor'
import type { Engine } from '@/engine/engine'
import { mediaQuestions, openThumb, runMediaJob } from '@/engine/media/mediaClient'
import { openVision } from '@/engine/vision/visionClient'
import { PlatformError } from '@/platform/errors'
import type { Files } from '@/platform/files'

/** The one door to the engines. Each starts its worker when it is first needed. */
export function openEngine(files: Files): Engine {
  return {
    vision: openVision(files),
    createCompositor: () =>
      Promise.reject(new PlatformError('unsupported', 'Video editing is not part of this version')),
    openFilmPlayer: () => Promise.reject(new PlatformError('unsupported', 'Not there yet')),
    writeFilm: () => Promise.reject(new PlatformError('unsupported', 'Not there yet')),
    createStillCompositor,
    registerFallbackFont: async () => {},
    probe: (path) => mediaQuestions.probe(path),
    openThumb,
    runAudioJob: async (job, watch = {}) => ({
      samples: await runMediaJob(files, 'outPath' in job ? job.outPath : null, watch, (calls, port) =>
        calls.sound(job, port),
      ),
    }),
  }
}
