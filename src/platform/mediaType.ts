// Browsers know few endings by themselves, and an SVG without its type is drawn nowhere.
const types: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  webp: 'image/webp',
  gif: 'image/gif',
  svg: 'image/svg+xml',
  avif: 'image/avif',
  heic: 'image/heic',
  heif: 'image/heif',
  bmp: 'image/bmp',
  mp4: 'video/mp4',
  m4v: 'video/mp4',
  mov: 'video/quicktime',
  webm: 'video/webm',
  mkv: 'video/x-matroska',
  avi: 'video/x-msvideo',
  mpg: 'video/mpeg',
  mpeg: 'video/mpeg',
  wmv: 'video/x-ms-wmv',
  flv: 'video/x-flv',
  '3gp': 'video/3gpp',
  mts: 'video/mp2t',
  m4a: 'audio/mp4',
  aac: 'audio/aac',
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
  ogg: 'audio/ogg',
  flac: 'audio/flac',
  json: 'application/json',
  txt: 'text/plain',
  ttf: 'font/ttf',
  otf: 'font/otf',
  woff2: 'font/woff2',
  zip: 'application/zip',
}

/** The media type that a file's ending stands for; '' for an unknown one. */
export const mediaTypeOf = (path: string): string => types[path.slice(path.lastIndexOf('.') + 1).toLowerCase()] ?? ''

/** The usual ending, without a dot, of a file of this media type; '' for an unknown one. */
export const endingOf = (type: string): string =>
  Object.keys(types).find((ending) => types[ending] === type.split(';')[0]) ?? ''
