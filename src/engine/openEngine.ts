/*
 * Gathers the film, photo, vision and media clients behind one object, whose methods mostly pass
 * their arguments on with `files` filled in. Film and clip methods first wait for a module that is
 * imported on demand, while the other clients are imported with this one. Where a job takes a
 * watch, leaving it out gives an empty one, so nothing listens to its progress or stops it.
 */
import type { SoundLevels } from '@/engine/audio/soundLevels'
import type { Engine } from '@/engine/engine'
import { findFilmFaces } from '@/engine/film/faces/faceClient'
import { openMovingSamples } from '@/engine/film/moving/sampleClient'
import { developPhoto, loadDevelopment } from '@/engine/looks/developPhoto'
import { openLivePhoto } from '@/engine/looks/livePhoto'
import { openViewfinder } from '@/engine/looks/viewfinder'
import { mediaQuestions, openThumb, runMediaJob } from '@/engine/media/mediaClient'
import { openVision } from '@/engine/vision/visionClient'
import type { Files } from '@/platform/files'

/**
 * Later calls get the module that the first one loaded.
 */
const films = () => import('@/engine/film/filmClient')

/** The one door to the engines. Each starts its worker when it is first needed. */
export function openEngine(files: Files): Engine {
  // One vision client for each engine: callers and the viewfinder share it.
  const vision = openVision(files)
  return {
    vision,
    openFilmPlayer: async () => (await films()).openFilmPlayer(files),
    writeFilm: async (film, folder, path, settings, watch = {}) =>
      (await films()).writeFilm(files, film, folder, path, settings, watch),
    writeFilmSpeech: async (film, folder, path, watch = {}) =>
      (await films()).writeFilmSpeech(files, film, folder, path, watch),
    findFilmFaces: (job, watch = {}) => findFilmFaces(files, job, watch),
    openClipPlayer: async () => (await films()).openClipPlayer(files),
    writeClip: async (clip, path, settings, watch = {}) =>
      (await films()).writeClip(files, clip, path, settings, watch),
    openLivePhoto,
    openViewfinder: () => openViewfinder(vision),
    loadShooting: async (looks) => {
      await Promise.all([loadDevelopment(looks), mediaQuestions.load()])
    },
    developPhoto,
    probe: (path) => mediaQuestions.probe(path),
    openThumb,
    openMovingSamples,
    runAudioJob: (job, watch = {}) => runMediaJob(files, job.outPath, watch, (calls, port) => calls.sound(job, port)),
    readSoundLevels: (path, show, watch = {}) => {
      // Levels travel on a channel of their own, since a watch's port carries bare numbers as
      // progress.
      const { port1, port2 } = new MessageChannel()
      port1.onmessage = ({ data }: MessageEvent<SoundLevels>) => show?.(data)
      const reading = runMediaJob(files, null, watch, (calls, port) => calls.soundLevels(path, port2, port))
      // Closes after a failure too; `show` hears nothing from then on.
      return reading.finally(() => port1.close())
    },
  }
}
