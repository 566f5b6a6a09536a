import type { Apart, FaceBox, Looks } from '@/engine/looks/looks'
import type { Crop } from '@/engine/vision/crop'
import type { MakeUp } from '@/engine/vision/face/makeUp'
import type { FaceShape } from '@/engine/vision/face/sculpt'
import type { Stretch } from '@/engine/vision/lines'
import type { Box, Face } from '@/engine/vision/seen'
import type { ThingFinder } from '@/engine/vision/trained/things'

/** Larger photos are made smaller when they are opened, so that no second working size exists. */
export const mostPixels = 16_777_216

/** Looks into photos and edits them, beside the page. */
export interface VisionEngine {
  /** Costs nothing before its first call. An editor above another one has a session of its own. */
  openSession(pace?: 'quick' | 'patient'): VisionSession // patient: large pictures, which must not hold up the others
  readonly things: ThingFinder
  /** Where faces are in a picture of some 500 pixels: quick enough for a camera. */
  glance(image: ImageBitmap): Promise<FaceBox[]>
  /** On how much of each side a picture cuts people, in shares of that side. */
  cuts(image: ImageBitmap): Promise<Required<Borders>>
}

/** What takes a moment to find in a picture, and is kept once it is found. */
export type Analysis = 'faces' | 'person' | 'shape'

export interface OpenedPhoto {
  width: number
  height: number
  reduced: boolean // the photo had more than `mostPixels`, and was made smaller
}

export interface FaceCrop {
  path: string // the file with the face and what is around it
  bounds: Box // the file's place in the photo, in pixels
}

/** A face by its place: the middle and the size of its box, in shares of the picture. It is found there at any size. */
export interface FacePlace {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

/** What a tool can work on. */
export interface FaceTraits {
  turnedAway: boolean // a full profile: only its place is known
  lids: boolean // an eye shows, open or closed: no dark glasses
  eyes: boolean // at least one is open
  teeth: boolean
}

/**
 * One picture that is worked on, the *base*. Each edit starts from the base and replaces the *output*, so edits do not
 * add up until the output is saved and becomes the base. Calls run one at a time, in their order; `faces` and `cancel`
 * do not wait for the others. Files are named by their paths and are in the index when the promise resolves.
 */
export interface VisionSession {
  // Pictures
  openPhoto(photo: string, path: string): Promise<OpenedPhoto> // writes it upright to `path`: that is the base
  setBase(path: string): Promise<OpenedPhoto>
  output(mostPixels?: number): Promise<ImageBitmap> // the base while there was no edit
  saveOutput(path: string): Promise<void>
  keepOutput(path: string): Promise<Omit<OpenedPhoto, 'reduced'>> // saves it, and makes it the base
  exportBase(path: string, mostPixels: number): Promise<void>
  exportWithBorders(path: string, borders: Borders, mostPixels?: number): Promise<void>

  // People, numbered from left to right
  faces(): Promise<Face[]> // of the base
  size(): Promise<{ width: number; height: number }> // of the base
  prepare(...analyses: Analysis[]): Promise<void>
  personMask(): Promise<Blob> // PNG, white on black
  /** What the base is of, PNG, white on black; null when nothing stands out. A rough one takes a second or so. */
  subjectMask(isRough?: boolean): Promise<Blob | null>
  cropFaces(photo: string, prefix: string): Promise<FaceCrop[]> // to <prefix>0.png and on; the base stays

  // Edits
  draw(looks: Looks): Promise<void>
  /** Lays what a job has changed on the base. False when that shows something else by now: then it is the photo as it was. */
  takeResult(job: JobResult, mostPixels?: number): Promise<boolean>
  fade(before: string, share: number): Promise<void> // 0 is the picture in the file, 1 is the base
  /** What the base is of stays, people or a thing. False when nothing stands out: then nothing changes. */
  cutOutSubject(): Promise<boolean>
  readyToCut(): Promise<void> // loads what that takes while a person still chooses a photo
  cutOutRoughly(): Promise<boolean> // the same within a second or so
  crop(crop: Crop): Promise<void>
  stretch(stretch: Stretch): Promise<void>
  /** Writes people to <prefix>people.png and the picture without them to <prefix>behind.png, unless that is there. */
  peopleApart(prefix: string, behind?: string): Promise<Apart | null> // null where nobody is
  samples(looks: readonly Looks[], side: number): Promise<ImageBitmap> // a small square of the base for each, in a row

  // Marked parts: a mask is a picture in the shape of the base, white on black
  readyToFill(): Promise<void> // loads what fills holes while a person still marks them
  eraseMarked(mask: Blob, staying?: Blob): Promise<void> // filled as the rest goes on, without who stays beside it
  eraseWriting(mask: Blob): Promise<void> // only the writing under the marks
  cutOutMarked(mask: Blob): Promise<void> // the rest becomes transparent
  liftMarked(mask: Blob, path: string, staying?: Blob): Promise<Placement> // takes it out, and writes it to `path`
  placePicture(path: string, place: Placement): Promise<void>
  placeImages(layers: readonly Layer[]): Promise<void>
  putBehind(backdrop: Backdrop): Promise<void> // behind a base that is partly transparent

  // Edits of a face, each with a strength from 0 to 1
  faceTraits(face: FacePlace): Promise<FaceTraits>
  blurFaces(faces: readonly FacePlace[], strength: number): Promise<void>
  sculptFace(face: FacePlace, shape: FaceShape): Promise<void>
  makeUpFace(face: FacePlace, makeUp: MakeUp): Promise<void>
  colorEyes(face: FacePlace, color: string, strength: number): Promise<void> // '#rrggbb'
  enlargeIrises(face: FacePlace, strength: number): Promise<void>
  whitenEyes(face: FacePlace, strength: number): Promise<void>
  whitenTeeth(face: FacePlace, strength: number): Promise<void>
  lightFace(face: FacePlace, lamp: { x: number; y: number }, strength: number): Promise<void> // in shares, too

  cancel(): Promise<void> // ends the calls made until now with 'cancelled'; resolves when none is left
  close(): Promise<void> // also forgets the picture and what was found in it
}

/** Where something lies on the base: its middle in shares of width and height, its sides in shares of the longer side. */
export interface Placement {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
  readonly angle: number // radians, clockwise
}

/** A picture that lies on the base. */
export interface Layer {
  readonly image: ImageBitmap
  readonly place: Placement
}

export type Backdrop =
  | { readonly colour: string }
  | { readonly photo: string; readonly place: Placement }
  | { readonly blurred: ImageBitmap } // the photo that the base was cut out of, out of focus

/** Shares of the picture's size that are added to its sides; below 0 they are cut off. */
export interface Borders {
  top?: number
  right?: number
  bottom?: number
  left?: number
}

/** What a job has made of a photo, with the files that it takes to bring that into the whole photo. */
export interface JobResult {
  result: string
  sent: string // the photo as it was sent, which may be smaller
  start?: string // the whole photo as it was then, where it is still there
  borders?: Borders // what the job has painted around the photo
  grows?: boolean // the result may be larger than the photo
  isOther?: boolean // the result is another picture, and takes the photo's place
}
