/*
 * Stores, reads, lists and removes files through the `send` it is given, one HTTP request for each
 * operation. Signing in and failing are left to `send`; what is done here is building addresses
 * and translating headers and replies.
 */
import type { Objects } from '@/platform/cloud/cloud'
import { PlatformError } from '@/platform/errors'

type Send = (path: string, request: RequestInit) => Promise<Response>

/**
 * Each part is encoded by itself so that slashes go on separating folders: `a b/c?.png` becomes
 * `/v1/object/a%20b/c%3F.png`.
 */
const addressOf = (path: string) => `/v1/object/${path.split('/').map(encodeURIComponent).join('/')}`

export function embeddedObjects(send: Send): Objects {
  return {
    async put(path, data, { localModifiedTime, ...others } = {}) {
      // Refused before anything is sent, so metadata that would be lost does not vanish silently.
      if (Object.keys(others).length)
        throw new PlatformError('invalid-argument', '"localModifiedTime" is all that can stand beside a file')
      const headers: Record<string, string> = { 'content-type': data.type || 'application/octet-stream' }
      if (localModifiedTime) headers['x-local-modified-time'] = localModifiedTime
      await send(addressOf(path), { method: 'PUT', body: data, headers })
    },
    async get(path) {
      return (await send(addressOf(path), {})).blob()
    },
    async info(path) {
      const { headers } = await send(addressOf(path), { method: 'HEAD' })
      const localModifiedTime = headers.get('x-local-modified-time')
      // Missing headers do not fail: the size becomes 0 and the date the start of 1970.
      return {
        size: Number(headers.get('content-length')),
        updatedAt: new Date(headers.get('last-modified') ?? 0),
        contentType: headers.get('content-type') ?? '',
        custom: localModifiedTime ? { localModifiedTime } : ({} as Record<string, string>),
      }
    },
    async list(path) {
      const reply = await send(`${addressOf(path)}?list=1`, {})
      const { items, prefixes } = (await reply.json()) as { items: string[]; prefixes: string[] }
      return { items, folders: prefixes }
    },
    async remove(path) {
      await send(addressOf(path), { method: 'DELETE' })
    },
  }
}
