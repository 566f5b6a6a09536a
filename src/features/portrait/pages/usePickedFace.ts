import { useState } from 'react'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import type { ShownResult } from '@/generate/usePortraitRun'
import { pickFaceFromGallery } from '@/media/pick/pickFace'

/** The face that a page works on, and the way to another one, which takes the old result off the page. */
export function usePickedFace(event: string, shown: ShownResult, initial: string | null = null) {
  const [face, setFace] = useState(initial)
  const pick = async () => {
    logAnalyticsEvent(event)
    const picked = (await pickFaceFromGallery())?.face
    if (!picked) return
    setFace(picked)
    shown.value = null
  }
  return [face, () => void pick()] as const
}
