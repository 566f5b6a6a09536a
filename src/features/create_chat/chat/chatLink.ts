import { featureForConfigName } from '@/app/features'
import { logInfo, logWarning } from '@/app/logging/log'
import type { IncomingLink } from '@/app/routing/links/launchContext'
import { pushPage } from '@/app/routing/pages'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { readProjectConfig } from '@/projects/projectFolder'

/** A notice about a finished chat answer opens its chat, unless that is open already. */
export async function openChatProject({ query }: IncomingLink): Promise<boolean> {
  const { aichat_project: given } = query
  if (given === undefined) return false
  logInfo(`AI-chat completion deeplink: ${given}`)
  // The link comes from outside: it may name a chat and nothing else in the storage.
  const projectDir = /^\/?(projects\/\d+)\/?$/.exec(given)?.[1]
  const config = projectDir && (await readProjectConfig(projectDir))
  if (!config || featureForConfigName(config.feature) !== 'aiChatEdit') logWarning(`The link names no chat: "${given}"`)
  else if ([...backgroundJobs().openChats].some((folder) => folder.replace(/^\/|\/$/g, '') === projectDir))
    logInfo('AI-chat page for this project already open — not re-pushing on completion deeplink')
  else void pushPage('page_aichat', { projectDir: `${projectDir}/` })
  return true
}
