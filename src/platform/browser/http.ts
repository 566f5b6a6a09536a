import { PlatformError } from '@/platform/errors'
import type { Platform } from '@/platform/platform'

/**
 * One HTTP exchange. It goes through XMLHttpRequest because `fetch` tells no progress of an upload; a Blob is sent
 * straight from the disk.
 */
export const http: Platform['http'] = (url, { method = 'GET', headers = {}, body, signal, onProgress } = {}) =>
  new Promise((resolve, reject) => {
    const request = new XMLHttpRequest()
    const fail = (code: 'cancelled' | 'network-request-failed', what: string) =>
      reject(new PlatformError(code, `${method} ${new URL(url, location.href).host} ${what}`))
    if (signal?.aborted) return fail('cancelled', 'was cancelled')
    const cancel = () => request.abort()
    const tell = ({ loaded, total, lengthComputable }: ProgressEvent) => {
      if (lengthComputable && total) onProgress?.(loaded / total)
    }
    request.open(method, url)
    request.responseType = 'arraybuffer'
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value)
    // Listening to an upload costs a preflight request at other origins, so it is left out when nobody asks.
    if (onProgress) (body === undefined ? request : request.upload).onprogress = tell
    request.onload = () =>
      resolve({ status: request.status, headers: readHeaders(request), body: new Uint8Array(request.response ?? 0) })
    request.onerror = () => fail('network-request-failed', 'got no answer')
    request.onabort = () => fail('cancelled', 'was cancelled')
    request.onloadend = () => signal?.removeEventListener('abort', cancel)
    signal?.addEventListener('abort', cancel)
    request.send(body as XMLHttpRequestBodyInit)
  })

function readHeaders(request: XMLHttpRequest): Headers {
  const headers = new Headers()
  for (const line of request.getAllResponseHeaders().split('\r\n')) {
    const colon = line.indexOf(':')
    if (colon > 0) headers.append(line.slice(0, colon), line.slice(colon + 1).trim())
  }
  return headers
}
