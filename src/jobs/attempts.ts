import { platform } from '@/app/environment'
import { isJsonObject } from '@/app/json'
import type { JobRequest } from '@/jobs/jobRequest'
import { digestHex } from '@/platform/digest'
import { projectOf } from '@/projects/projectFolder'

/**
 * How often the same thing was asked for before, in the project that gets the result: the backend makes another version
 * of it each time. This one counts from now on.
 */
export async function countAttempt(request: JobRequest): Promise<number> {
  const { files } = platform()
  const { kind, outputPath, uploads = {}, steps, parameters = {}, order } = request
  const project = projectOf(outputPath) ?? ''
  const { analytics: _told, ...wish } = parameters
  // A renamed project keeps its count.
  const inputs = Object.entries(uploads).map(([name, path]) => [name, path.replace(project, '')])
  const key = (await digestHex(JSON.stringify([kind, order?.item?.filePath, wish, steps, inputs]))).slice(0, 16)

  const path = `${project || 'cache/'}attempts.json`
  const counts = await files
    .read(path)
    .then((bytes): unknown => JSON.parse(new TextDecoder().decode(bytes)))
    .catch(() => null)
  const known = isJsonObject(counts) ? counts : {}
  const before = typeof known[key] === 'number' ? known[key] : 0
  // A device without any room ends the request here, before it costs something.
  await files.write(path, JSON.stringify({ ...known, [key]: before + 1 }))
  return before
}
