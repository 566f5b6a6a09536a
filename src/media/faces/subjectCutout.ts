import { withVision } from '@/media/faces/withVision'

/** Loads what a cut-out takes, before there is a photo. A failure shows when somebody asks for one. */
export const prepareCutout = (): Promise<void> => withVision((vision) => vision.readyToCut()).catch(() => {})

/** Enough to see what will come. */
const roughPixels = 1_000_000

interface CutoutOptions {
  /** Without a face that takes this share of the photo nothing is written. */
  leastFaceShare?: number
  /** Gets a first, rough cut-out within a second or so, whether a finer one follows here or not. */
  onRough?(image: ImageBitmap): void
}

/**
 * Cuts what a photo is of out of it on this device and writes that to `path`; the rest becomes transparent. Answers whether
 * it has.
 */
export const cutOutSubject = (
  photo: string,
  path: string,
  { leastFaceShare = 0, onRough }: CutoutOptions = {},
): Promise<boolean> =>
  withVision(async (vision) => {
    const size = await vision.setBase(photo)
    if (onRough && (await vision.cutOutRoughly())) onRough(await vision.output(roughPixels))
    const least = leastFaceShare * size.width * size.height
    if (least && !(await vision.faces()).some(({ box }) => box.width * box.height >= least)) return false
    if (!(await vision.cutOutSubject())) return false
    await vision.saveOutput(path)
    return true
  })
