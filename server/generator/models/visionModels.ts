import { contentFolder } from '@server/generator/contentFolder'
import { compileNative } from '@server/generator/models/lite/compiled'
import { openFilmModels } from '@/engine/film/faces/filmModels'
import { openVisionModels } from '@/engine/vision/models'
import { visionFilesIn } from '@/engine/vision/nodeFiles'

/** The small models that find faces and people. Each stays loaded in this process or thread from its first use. */
export const visionModels = openVisionModels((name) => visionFilesIn(contentFolder())(name), compileNative)

/** Those that know people by their whole body. */
export const { bodies: bodyModels } = openFilmModels((name) => visionFilesIn(contentFolder())(name))
