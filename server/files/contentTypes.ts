/*
 * Finds the content type for a file name by its last extension, with plain bytes as the answer for
 * names without one.
 */
import { extname } from 'node:path'

/**
 * Keys are in lower case and without the dot, since the lookup brings an extension into that form.
 */
const types: Record<string, string> = {
  aac: 'audio/aac',
  bin: 'application/octet-stream',
  css: 'text/css; charset=utf-8',
  cube: 'text/plain; charset=utf-8',
  gif: 'image/gif',
  html: 'text/html; charset=utf-8',
  ico: 'image/x-icon',
  jpeg: 'image/jpeg',
  jpg: 'image/jpeg',
  js: 'text/javascript; charset=utf-8',
  json: 'application/json',
  m4a: 'audio/mp4',
  map: 'application/json',
  md: 'text/markdown; charset=utf-8',
  mjs: 'text/javascript; charset=utf-8',
  mov: 'video/quicktime',
  mp3: 'audio/mpeg',
  mp4: 'video/mp4',
  otf: 'font/otf',
  png: 'image/png',
  svg: 'image/svg+xml',
  ttf: 'font/ttf',
  txt: 'text/plain; charset=utf-8',
  wasm: 'application/wasm',
  wav: 'audio/wav',
  webm: 'video/webm',
  webmanifest: 'application/manifest+json',
  webp: 'image/webp',
  woff2: 'font/woff2',
  xml: 'application/xml',
  zip: 'application/zip',
}

export function contentTypeOf(name: string): string {
  // "Clip.MP4" gives ".MP4", then "mp4" and video/mp4; "a.tar.gz" gives "gz", which has no entry,
  // and so application/octet-stream.
  return types[extname(name).slice(1).toLowerCase()] ?? 'application/octet-stream'
}
