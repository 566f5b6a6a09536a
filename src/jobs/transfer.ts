import { platform, service } from '@/app/environment'
import { FileDownloadException } from '@/app/errors'
import { SharedRuns } from '@/app/logging/serialQueue'
import { PlatformError } from '@/platform/errors'
import { signedDriver } from '@/storage/drivers'
import { uploadAddresses } from '@/storage/signedAddresses'
import { transfer } from '@/storage/transfer'

/** Uploads files: local path to remote path. All at once; ends when every one has arrived. */
export async function uploadJobInputs(uploads: ReadonlyMap<string, string>): Promise<void> {
  if (!uploads.size) return
  await uploadAddresses().of([...uploads.values()])
  await Promise.all(
    [...uploads].map(async ([local, remote]) => signedDriver.write(remote, await platform().files.blob(local))),
  )
}

const downloads = service(() => new SharedRuns<string>())

/** Fetches a result into a file. A second call for the same result while one runs joins it. */
export function downloadJobResult(url: string, outputPath: string): Promise<void> {
  return downloads().run(`${outputPath} ${url}`, async () => {
    const { status, body } = await transfer(url)
    if (status >= 500) throw new PlatformError('unavailable', `The host of results answered ${status}`)
    if (status !== 200)
      throw new FileDownloadException(`Download was refused with status ${status}`, url.split('?')[0]!)
    await platform().files.write(outputPath, body)
  })
}
