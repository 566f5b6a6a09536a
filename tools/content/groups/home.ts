import type { Task } from '../task'
import { aiTools } from './home/aiTools'
import { beauty } from './home/beauty'
import { eraser } from './home/eraser'
import { featured } from './home/featured'
import { others } from './home/others'
import { pictures } from './home/pictures'

/** Everything that moves or changes on the home page. */
export const home: Task[] = [...eraser, ...beauty, ...aiTools, ...featured, ...others, ...pictures]
