import { callCloudFunction } from '@/app/cloudFunctions'
import { platform, service } from '@/app/environment'
import { LoginRequiredException } from '@/app/errors'

/** How long an address is asked for and used. */
const livesSeconds = 7200

/** Addresses under which files may be sent or fetched for a while. They belong to the person who asked for them. */
class SignedAddresses {
  readonly #known = new Map<string, { url: string; until: number }>()
  #uid: string | null = null

  constructor(readonly name: 's3_upload_url' | 's3_download_url') {}

  /** One address for each path, the absent ones asked for at once. */
  async of(paths: readonly string[]): Promise<string[]> {
    const uid = this.#forgetOthers()
    const found = new Map(paths.map((path) => [path, this.#known.get(path)]))
    const absent = paths.filter((path) => (found.get(path)?.until ?? 0) <= Date.now())
    if (absent.length) {
      const { urls } = await callCloudFunction(this.name, { paths: absent, expiry_seconds: livesSeconds })
      if (uid && this.#forgetOthers() !== uid) throw new LoginRequiredException('The account has changed meanwhile')
      this.#forgetOthers()
      const until = Date.now() + livesSeconds * 1000
      for (const [index, path] of absent.entries()) {
        const address = { url: urls[index]!, until }
        found.set(path, address)
        this.#known.set(path, address)
      }
    }
    return paths.map((path) => found.get(path)!.url)
  }

  forget(path: string): void {
    this.#known.delete(path)
  }

  #forgetOthers(): string | null {
    const uid = platform().cloud.auth.user.value?.uid ?? null
    if (uid !== this.#uid) this.#known.clear()
    this.#uid = uid
    return uid
  }
}

export const uploadAddresses = service(() => new SignedAddresses('s3_upload_url'))
export const downloadAddresses = service(() => new SignedAddresses('s3_download_url'))
