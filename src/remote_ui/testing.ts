/*
 * Builds a test environment from two maps of path to text, by patching the given platform in place
 * and then installing it as the current environment.
 */
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import type { Platform } from '@/platform/platform'
import { publishing } from '@/remote_ui/packages/sources'

type Texts = Record<string, string>

/** An app whose bundled and published files are these, by their paths. Asked paths of the content host are noted. */
export function appWithFiles(bundled: Texts, published: Texts = {}, platform: Platform = fakePlatform()) {
  const encode = (text: string) => new TextEncoder().encode(text)
  const { files } = platform
  // Bound before it is replaced, because the new `read` falls back to it. A file that the platform
  // already holds wins over a bundled one.
  const read = files.read.bind(files)
  files.bundled = (path) => path in bundled
  files.read = async (path) => (!files.has(path) && path in bundled ? encode(bundled[path]!) : read(path))
  const asked: string[] = []
  platform.http = async (url) => {
    const path = url.replace(/^\/cdn\/assets\/\w+\//, '')
    asked.push(path)
    // Looked up at each request, so a test may change `published` later.
    const text = published[path]
    return { status: text === undefined ? 404 : 200, headers: new Headers(), body: encode(text ?? '') }
  }
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  publishing().possible = true
  return { platform, asked, published }
}
