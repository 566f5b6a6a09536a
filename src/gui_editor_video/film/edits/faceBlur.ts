import type { FaceBlurConfig, VideoProjectDocument } from '@/engine/film/film'
import { edited, withItem } from '@/gui_editor_video/film/edits/edited'

/** Hides faces of a clip; without any, or with no blur, all show again. */
export function setFaceBlur(film: VideoProjectDocument, id: string, config: FaceBlurConfig): VideoProjectDocument {
  const isSeen = config.blurRadius > 0 && config.targetFaces.length > 0
  const next = withItem(film, id, (item) =>
    isSeen || item.faceBlurConfig ? { ...item, faceBlurConfig: isSeen ? config : undefined } : item,
  )
  return edited(film, next, `face blur ${id}`)
}
