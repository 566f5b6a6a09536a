import { useEffect, useState } from 'react'
import { logError } from '@/app/logging/log'
import { type ContentSection, parseContentFile } from '@/content/catalogue'
import { useJobFeed } from '@/generate/useJobFeed'
import { readPackageContent } from '@/remote_ui/packages/surfaces'

/** Example prompts for custom motion; none when they cannot be read. */
export async function loadCustomMotionInspirations(): Promise<readonly ContentSection[]> {
  try {
    return parseContentFile(await readPackageContent('motion'), 'inspirations').sections
  } catch (error) {
    logError('Custom Motion could not read its inspirations; the page shows none', error)
    return []
  }
}

interface CustomMotionStart {
  resultPath?: string
  project: string | null
  prompt?: string
}

/** What the result page of custom motion shows: the newest video of its project, and the prompt for the next one. */
export function useCustomMotionResult({ resultPath, project, prompt: first = '' }: CustomMotionStart) {
  const [result, setResult] = useState(resultPath || null)
  const [prompt, setPrompt] = useState(first)
  const [lastPrompt, setLastPrompt] = useState(first)
  const { running, failed } = useJobFeed('textAnimate', {
    project,
    onFinished: ({ outputPath }) => setResult(outputPath),
  })
  // After a failure the same prompt can be sent again.
  const hasFailed = failed.length > 0
  useEffect(() => {
    if (hasFailed) setLastPrompt('')
  }, [hasFailed])
  return {
    result,
    setResult,
    running,
    failed,
    prompt,
    setPrompt,
    /** Only a changed prompt makes something new. */
    canCreate: prompt !== '' && prompt !== lastPrompt,
    setLastPrompt,
  }
}
