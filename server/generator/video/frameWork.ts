/*
 * Turns a description of work, which is plain data, into a function that makes one frame of a film
 * per call. `frameMaker` chooses by `kind` and hands back a maker; what a scene's frames share is
 * built before the first of them. Scenes and photos are drawn from the moment alone, while the
 * other kinds start from the pixels that come with the input. Steps pass a `Picture` along, and it
 * becomes `Pixels` near the end. Nothing here counts frames, so what depends on a frame's place in
 * the film has to come with its input.
 */
import { frameOf, type Sheet } from '@server/generator/alive/sheet'
import { studied } from '@server/generator/faces/study'
import { type Look, looked } from '@server/generator/looks/looks'
import { type LightPlan, relighted } from '@server/generator/people/lighting'
import { blended } from '@server/generator/pixels/blend'
import { colourMatched, type Grade, graded } from '@server/generator/pixels/colour'
import {
  covering,
  fromMask,
  fromPixels,
  type Picture,
  resized,
  toPixels,
  type Values,
} from '@server/generator/pixels/picture'
import { colourised } from '@server/generator/repair/colourise'
import { denoised, sharpened } from '@server/generator/repair/enhance'
import type { Tones } from '@server/generator/repair/wash/wash'
import type { Weather } from '@server/generator/scenes/daylight'
import { finished } from '@server/generator/scenes/finish'
import { type ScenePlan, stageOf } from '@server/generator/scenes/scene'
import type { Works } from '@server/generator/scenes/stage'
import { withWeather } from '@server/generator/scenes/weather'
import { between } from '@server/generator/video/between'
import { cameraMoves } from '@server/generator/video/camera'
import type { FilmedPeople } from '@server/generator/video/filmedPeople'
import type { FrameInput, FrameMaker } from '@server/generator/video/frameThread'
import { outlineOn } from '@server/generator/video/outline'
import { type Relief, seenFrom } from '@server/generator/video/relief'
import { type LightField, lit } from '@/engine/vision/trained/light'
import type { Pixels } from '@/platform/codec'
import { clamp, smoothStep } from '@/platform/numbers'

/** What has to be done to every frame of a film, as plain data. */
export type FrameWork =
  | ({ kind: 'scene'; later?: SceneAt; look?: Look; weather?: Weather; width: number; height: number } & SceneAt)
  | {
      kind: 'photo'
      /**
       * They share `length` equally, in this order.
       */
      shots: Shot[]
      /**
       * Seconds at the end of a shot in which the following one shows through; the last shot has
       * no such end.
       */
      fade: number
      length: number
      frames: number
      look?: Look
      weather?: Weather
      seed: number
    }
  | { kind: 'edit'; edits: FrameEdits; seed: number }
  | { kind: 'enhance'; width: number; height: number }
  | { kind: 'colourise'; seed: number }
  | { kind: 'between' }

/** A scene with what its first frame had to build. */
export interface SceneAt {
  plan: ScenePlan
  works: Works
}

/** One photo of a film: it is alive as a whole, or the camera takes a way of its own through its depth. */
export type Shot = { sheet: Sheet } | { relief: Relief; move: string }

/**
 * The order of these fields says nothing about the order of the work: `editedFrame` sets that, and
 * skips whatever is absent.
 */
export interface FrameEdits {
  look?: Look
  grade?: Grade
  weather?: Weather
  light?: LightPlan
  /** Stands behind the people instead of the filmed place. */
  background?: { picture: Picture; people: FilmedPeople; light?: Grade }
  /** Gives the film its colours. */
  like?: Picture
}

/**
 * Beyond `seconds`, each kind reads its own fields: all but scenes and photos need `pixels`, and
 * an edit with a background needs `index` too.
 */
export interface FilmInput extends FrameInput {
  /** Which frame of its film it is. */
  index?: number
  pixels?: Pixels
  /** For frames between two others. */
  next?: Pixels
  /**
   * How far the frame lies on the way to `next`; at 0, or without `next`, `pixels` is handed back
   * as it is.
   */
  share?: number
  /** What was understood of the film around this frame. */
  light?: LightField
  surroundings?: Tones
}

export function frameMaker(work: FrameWork): FrameMaker<FilmInput> {
  switch (work.kind) {
    case 'scene': {
      // The second stage exists only with `later`. Without it `passed` stays 0, so `shown` is
      // never asked for stage 1.
      const stages = [work, ...(work.later ? [work.later] : [])].map(({ plan, works }) => stageOf(plan, works))
      const shown = async (index: number, seconds: number) =>
        // At 0 a stage shows its still, which has no room for movement: the first frame would jump.
        finished(await stages[index]!.frame(work.width, work.height, seconds || 0.001), work.plan.seed, { grainy: 0 })
      return async ({ seconds }) => {
        // The day goes by: one light gives way to the other.
        const passed = work.later ? smoothStep(seconds, 0.7, 4.3) : 0
        // Outside the change `passed` is exactly 0 or 1 and serves as the stage's index, so only
        // one stage is drawn. Halfway, at 2.5 seconds, both are drawn and mixed evenly.
        const frame =
          passed > 0 && passed < 1
            ? blended(await shown(0, seconds), await shown(1, seconds), evenly(work, passed))
            : await shown(passed, seconds)
        // Weather comes after the mixing, so one fall of it runs through both lights instead of
        // two that fade into each other.
        const fallen = work.weather ? withWeather(frame, work.weather, work.plan.seed, seconds) : frame
        return toPixels(work.look ? looked(fallen, work.look, work.plan.seed) : fallen)
      }
    }
    case 'photo':
      return async ({ seconds }) => {
        // With 100 frames in 4 seconds, second 2 gives frame 50; second 4 would give 100 and is
        // held at 99, the last one.
        const now = Math.min(work.frames - 1, Math.round((seconds / work.length) * work.frames))
        const each = work.length / work.shots.length
        // Three shots in 12 seconds take 4 each: second 5 falls into shot 1, a quarter of its way
        // along. The limit keeps the very end in the last shot.
        const index = Math.min(work.shots.length - 1, Math.floor(seconds / each))
        const start = index * each
        let frame = shotAt(work.shots[index]!, (seconds - start) / each, now)
        const after = work.shots[index + 1]
        const mixing = after ? smoothStep(seconds, start + each - work.fade, start + each) : 0
        if (after && mixing > 0) {
          // The coming shot waits at the start of its camera's way while it fades in, since its
          // own share begins at 0 too: there is no jump when it takes over.
          const next = shotAt(after, 0, now)
          frame = blended(frame, next, new Float32Array(frame.red.length).fill(mixing))
        }
        if (work.weather) frame = withWeather(frame, work.weather, work.seed, seconds)
        return toPixels(work.look ? looked(frame, work.look, work.seed) : frame)
      }
    case 'edit':
      return async (input) => toPixels(await editedFrame(input, work.edits, work.seed))
    case 'enhance':
      return async ({ pixels, light }) => {
        // Noise goes before the enlarging, which would otherwise spread it over more pixels;
        // sharpening follows, told how many times wider the frame became.
        const clear = await resized(denoised(fromPixels(pixels!), 1), work.width, work.height)
        const sharp = toPixels(sharpened(clear, work.width / pixels!.width))
        return light ? lit(sharp, light) : sharp
      }
    case 'colourise':
      return async ({ pixels, surroundings }) =>
        toPixels(await colourised(fromPixels(pixels!), work.seed, surroundings))
    case 'between':
      return async ({ pixels, next, share }) => (next && share ? between(pixels!, next, share) : pixels!)
  }
}

const evenly = ({ width, height }: { width: number; height: number }, share: number): Values =>
  new Float32Array(width * height).fill(share)

/** `share` is that of the camera's way, `frame` that of the whole film. */
function shotAt(shot: Shot, share: number, frame: number): Picture {
  // A sheet runs on with the frames of the whole film, so `share` has no effect on it.
  if ('sheet' in shot) return fromPixels(frameOf(shot.sheet, frame))
  return seenFrom(shot.relief, (cameraMoves[shot.move] ?? cameraMoves.zoom_in!)(clamp(share)), frame)
}

async function editedFrame({ pixels, index, seconds }: FilmInput, edits: FrameEdits, seed: number): Promise<Picture> {
  let frame = fromPixels(pixels!)
  // Light is studied while the filmed place is still behind the people, before a background
  // replaces it.
  if (edits.light) frame = relighted(await studied(frame), edits.light, seed)
  if (edits.background) {
    const { picture, people, light } = edits.background
    // This grade reaches only what was filmed: the new background is laid in afterwards and keeps
    // its own colours.
    if (light) frame = graded(frame, light)
    // The outline is fitted to the pixels as filmed, not to the relit or graded frame. `index` has
    // to be this frame's place in `people`, or another moment's mask is used.
    const mask = fromMask(outlineOn(pixels!, people, index!))
    frame = blended(await covering(picture, frame.width, frame.height), frame, mask)
  }
  if (edits.like) {
    // A weight of 1 for each pixel: the whole frame, with any new background, is matched to the
    // whole of the other picture.
    const all = (one: Picture) => new Float32Array(one.red.length).fill(1)
    frame = colourMatched(frame, all(frame), edits.like, all(edits.like), 0.75)
  }
  if (edits.grade) frame = graded(frame, edits.grade)
  if (edits.weather) frame = withWeather(frame, edits.weather, seed, seconds)
  return edits.look ? looked(frame, edits.look, seed) : frame
}
