import { isVideo } from '@/features/create_chat/chat/chatState'
import { trimVideoToMax } from '@/media/pick/trimVideo'

/** A picked photo or video, ready to be copied into a chat. */
export interface ProbedInput {
  path: string
  /** The length of a video; 0 for a photo. */
  seconds: number
}

/** The longest video that a turn takes. */
const mostSeconds = 10

/** Measures the videos. One that is too long is cut by the person, or left out when they do not want to. */
export async function probeInputs(paths: readonly string[]): Promise<ProbedInput[]> {
  const inputs: ProbedInput[] = []
  for (const path of paths) {
    const input = isVideo(path) ? await trimVideoToMax(path, mostSeconds) : { path, seconds: 0 }
    if (input) inputs.push(input)
  }
  return inputs
}
