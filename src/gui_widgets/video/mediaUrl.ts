import { useEffect, useState } from 'react'
import { platform, service } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { wait } from '@/app/logging/waits'
import { mediaSource } from '@/app/storage/mediaSource'
import { useLoaded } from '@/gui_widgets/useLoaded'

const retryMs = 2000

/** Addresses of the files shown so far: a picture that comes back is there in the same frame. */
const knownUrls = service(({ platform }) => {
  const urls = new Map<string, string>()
  platform.files.changes.listen((changes) => {
    for (const { path } of changes) urls.delete(path)
  })
  return urls
})

const isAddress = (path: string) => /^(https?:|blob:|data:|\/)/.test(path)

async function locateUrl(src: string): Promise<string> {
  const place = await mediaSource().locate(src)
  return isAddress(place) ? place : platform().files.url(place)
}

async function findUrl(src: string): Promise<string> {
  const url = await locateUrl(src).catch(async (error) => {
    logWarning(`Failed to load image: ${src}. Trying again in 2 seconds...`, error)
    await wait(retryMs)
    return locateUrl(src)
  })
  knownUrls().set(src, url)
  return url
}

/** The address of a media file for an element, null while it is on its way and after it could not be read. */
export function useMediaUrl(src: string): string | null {
  const known = isAddress(src) ? src : knownUrls().get(src)
  const [changes, setChanges] = useState(0)

  useEffect(
    () =>
      platform().files.changes.listen((changed) => {
        if (changed.some(({ path }) => path === src)) setChanges((count) => count + 1)
      }),
    [src],
  )
  const found = useLoaded(src === '' || isAddress(src) ? null : () => findUrl(src), [src], { again: changes })
  return known ?? found ?? null
}
