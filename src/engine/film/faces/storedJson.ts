import { readFile } from '@/platform/browser/workerFiles'

/** What was written down in an earlier run; null while it is not there, or when it is damaged. */
export async function storedJson<T>(path: string): Promise<T | null> {
  try {
    return JSON.parse(await (await readFile(path)).text())
  } catch {
    return null
  }
}
