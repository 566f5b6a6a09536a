import type { Auth } from '@/platform/cloud/auth'
import type { Documents } from '@/platform/cloud/documents'
import type { Device } from '@/platform/device'
import type { Notices } from '@/platform/notices'
import type { Notifier, Value } from '@/platform/notifier'
import type { Preferences } from '@/platform/preferences'

export interface Objects {
  // paths below users/<uid>/
  put(path: string, data: Blob, custom?: Record<string, string>): Promise<void>
  get(path: string): Promise<Blob>
  info(path: string): Promise<{ size: number; updatedAt: Date; contentType: string; custom: Record<string, string> }>
  list(path: string): Promise<{ items: string[]; folders: string[] }>
  remove(path: string): Promise<void>
}
export interface Callables {
  // name: [request, reply]; the adapter adds app_name
  s3_upload_url: [{ paths: string[]; expiry_seconds: number }, { urls: string[] }]
  s3_download_url: Callables['s3_upload_url']
  s3_copy: [{ path_pairs: { from_path: string; to_path: string }[] }, { success: boolean }]
  s3_delete: [{ paths: string[] }, { success: boolean }]
  s3_exists: [{ paths: string[] }, { exists: boolean[] }]
  s3_metadata: [
    { paths: string[] },
    { metadata: ({ size: number; local_modified_time: string; last_modified: string } | null)[] },
  ]
  s3_list: [{ path: string; recursive: boolean }, { files: string[] }]
  s3_list_folders: [{ path: string; recursive: boolean }, { folders: string[] }]
  s3_copy_directory: [{ from_path: string; to_path: string }, { copied_count: number }]
  s3_delete_directory: [{ path: string }, { deleted_count: number }]
  sticker_search: [{ word: string; language: string }, { stickers: FoundSticker[] }] // the best first
  user_credit_merge: [{ anonymousIdToken: string }, Record<string, never>]
  grant_welcome_credits: [{ app: string }, { granted: boolean; creditsEarned?: number }]
  referral_redeem: [{ code: string; app: string }, { creditsEarned?: number }]
  job_cancel: [{ id: string }, Record<string, never>] // what it cost comes back; nothing happens to one that has ended
  credits_spend: [{ kind: string; step: string }, { spent: number }] // once for a step; "resource-exhausted" when too few
  onboarding_gift: [{ feature?: string }, { credits?: number; freePhotos?: number }] // empty from the second time on
  ad_begin: [Record<string, never>, { view: string }]
  ad_reward: [{ view: string }, { creditsEarned: number }] // once for a view
  credits_set: [{ source: string; value: number }, Record<string, never>] // only for testers
  webfunnel_verify_code: [{ code: string }, { success: boolean; customToken?: string; uid?: string; email?: string }]
}
export interface FoundSticker {
  path: string // where it lies on the device, or will
  url?: string // where its file is until then
  label: string
  ratio: number // width over height
}
export interface PushMessage {
  id: string
  from: string
  collapseKey: string | null
  sentAt: Date
  data: Record<string, string>
  title?: string
  body?: string
}
export interface Messaging {
  token: Value<string | null>
  received: Notifier<PushMessage> // while the app is in front
  opened: Notifier<PushMessage> // tapped while it was hidden
  first: PushMessage | null // the tap that started the app
}
export interface AnalyticsSink {
  name: 'AnalyticsDummy' | 'AnalyticsGoogle' | 'AnalyticsFacebook' | 'AnalyticsAdjust' | 'AnalyticsPostHog'
  ids: Record<string, string> // app instance id, anonymous id, attribution
  start(): Promise<boolean> // false: gets no traffic in this run
  event(name: string, parameters: Record<string, string | number>): void
  screen(name: string): void
  property(name: string, value: string): void
  user(uid: string | null): void
  consent(granted: boolean): void
}
export interface CrashReports {
  log(text: string): void
  record(error: unknown, fatal: boolean): void
  key(name: string, value: string): void
  user(uid: string | null): void
}
export interface Cloud {
  auth: Auth
  documents: Documents
  objects: Objects
  messaging: Messaging
  analytics: AnalyticsSink[]
  crashes: CrashReports
  config: Value<Record<string, string>> // activated values; empty before the first fetch
  fetchConfig(): Promise<'success' | 'failure' | 'throttled'>
  call<N extends keyof Callables>(name: N, request: Callables[N][0]): Promise<Callables[N][1]>
  installationId(): Promise<string>
}
export interface FirebaseSettings {
  apiKey: string
  appId: string
  messagingSenderId: string
  projectId: string
  storageBucket: string
}

/** What both clouds need of the rest of the platform. */
export interface CloudHost {
  preferences: Preferences
  notices: Notices
  device: Pick<Device, 'lifecycle' | 'online' | 'links' | 'firstLink'>
}
