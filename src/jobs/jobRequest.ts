import type { JobKind } from '@/app/jobKind'
import type { JobStep } from '@/content/catalogue'
import type { Order } from '@/credits/priceList'
import type { DataValue } from '@/platform/cloud/documents'

/** What a person wishes for, as plain data: it outlives the page, and can be asked for again. */
export interface JobWish {
  /** Remote file name to local path: { 'image.png': 'projects/17/source.png' }. */
  uploads?: Readonly<Record<string, string>>
  steps?: readonly JobStep[]
  /** Further fields of the request, such as "flow_id". */
  parameters?: Readonly<Record<string, DataValue | undefined>>
  /** What decides the price beside the kind, exactly as the button was asked. */
  order?: Omit<Order, 'kind'>
  /** Whether a free request of the person may pay for it. */
  useFreeRequest?: boolean
  /** Whether the input is a video, which some kinds send to another handler. */
  video?: boolean
  /** With which words the backend tells of the result. */
  notice?: { title: string; body: string }
  /** The picture beside the running job. Default: the first picture that is uploaded. */
  imagePath?: string
}

/** What a feature asks for. */
export interface JobRequest extends JobWish {
  kind: JobKind
  /** Where the result goes. */
  outputPath: string
  /** Makes the files to upload, once it is clear that the job can be paid. */
  prepare?: () => Promise<void>
}
