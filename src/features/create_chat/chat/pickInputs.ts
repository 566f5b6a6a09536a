import { platform } from '@/app/environment'
import { isVideo } from '@/features/create_chat/chat/chatState'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { mediaFailureText } from '@/media/pick/mediaPicker'
import { trimVideoToMax } from '@/media/pick/trimVideo'

/** A picked photo or video, ready to be copied into a chat. */
export interface ProbedInput {
  path: string
  /** The length of a video; 0 for a photo. */
  seconds: number
}

/** The longest video that a turn takes. */
const mostSeconds = 10

/**
 * Looks at what was picked. A video that is too long is cut by the person, or left out when they do not want to; so is a
 * file that cannot be opened, which they are told.
 */
export async function probeInputs(paths: readonly string[]): Promise<ProbedInput[]> {
  const inputs: ProbedInput[] = []
  for (const path of paths) {
    const input = isVideo(path) ? await trimVideoToMax(path, mostSeconds) : await probePhoto(path)
    if (input) inputs.push(input)
  }
  return inputs
}

async function probePhoto(path: string): Promise<ProbedInput | null> {
  try {
    await platform().codec.size(path)
    return { path, seconds: 0 }
  } catch (error) {
    void showMessageBar(mediaFailureText(error))
    return null
  }
}
