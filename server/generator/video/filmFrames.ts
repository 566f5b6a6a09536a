import { frameModule } from '@server/generator/video/frameThread'
import { frameMaker } from '@server/generator/video/frameWork'

/** The frames of new and of changed films. */
export const frames = frameModule(import.meta.url, frameMaker)
