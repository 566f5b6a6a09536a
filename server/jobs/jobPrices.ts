import { createHash } from 'node:crypto'
import { createReadStream, readdirSync, readFileSync } from 'node:fs'
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { priceListFor } from '@server/functions/prices'
import { inputOf, type Step, stepsOf } from '@server/generator/request'
import { type Looker, longestSeconds, lookOnce, type SecondsOf } from '@server/jobs/clipSeconds'
import { GenerationError } from '@server/jobs/generator'
import { itemsOf, offers } from '@server/jobs/making'
import type { JobRequest } from '@server/jobs/requests'
import { largestPicture } from '@server/settings'
import { textOf } from '@server/values'
import type { JobKind } from '@/app/jobKind'
import { isJsonObject, type JsonObject } from '@/app/json'
import { itemPathOf } from '@/content/itemPath'
import { type Order, priceIn } from '@/credits/priceList'
import { allTools } from '@/startup/allTools'

/** Devices measure the same clip a little differently. */
const sameSeconds = 0.2
/** Each second of a film is worked on for two or three. */
const longestClipSeconds = 180
/** What the content sells at a price of its own, and how a request for it looks. */
interface PricedItem {
  credit?: number
  creditPerSec?: number
  model?: string
  kind?: JobKind
  flow?: string
  /** The look that a clip gets. */
  template?: string
  steps?: readonly Step[]
  prompt?: string
}

/** What a job costs, whatever its request says of that. */
export interface JobPrice {
  price: number
  /** The least that the person may have read beside the button. */
  least: number
  /** Parts of both that are paid once: whoever has the receipt owes them no more. */
  once?: readonly { receipt: string; price: number }[]
}

export type PriceOfJob = (
  request: JobRequest,
  inputs: Readonly<Record<string, string>>,
  looker?: Looker,
) => Promise<JobPrice>

/** Computes prices with the function of the app's buttons, from what is made. */
export function jobPrices(
  config: Readonly<Record<string, string>>,
  contentFolder: string,
  secondsOf: SecondsOf,
): PriceOfJob {
  const list = priceListFor(config)
  const tools = new Map(allTools.map((tool) => [tool.kind as string, tool]))
  let items: ReadonlyMap<string, PricedItem> | null = null

  return async (request, inputs, looker) => {
    const look = lookOnce(secondsOf, looker)
    const { route, parameters, makings } = request
    const tool = tools.get(textOf(parameters.kind))
    if (!tool || (tool.route !== route && tool.videoRoute !== route))
      throw new GenerationError(400, 'bad_request', `This kind of job does not go to ${route}`)
    items ??= readPricedItems(contentFolder)
    const named = items.get(textOf(parameters.item)) ?? items.get(textOf(parameters.flow_id))
    const item = named && isRequestFor(named, request) ? named : undefined
    const tried = itemsOf(parameters)
    if (makings.some(({ what }) => what === 'triedOn')) return priceOfLook(tried, items, inputOf({ inputs }, 'image'))
    const orders: Order[] = []
    for (const making of makings) {
      const { resolution, audio } = making.step.output
      const seconds = offers[making.what].isQuick ? 0 : await longestSeconds([making], inputs, look)
      if (seconds > longestClipSeconds)
        throw new GenerationError(422, 'too_long', `A film has at most ${longestClipSeconds} seconds here`)
      // A chat has a price of its own for changed films.
      const isChat = making.what === 'clip' && seconds > 0 && tool.kind === 'aiChatEdit'
      const kind = item?.kind ?? (isChat ? tool.kind : offers[making.what].sells)
      orders.push({ kind, item, seconds, resolution, audio })
    }
    // Of a photo the others are paid for when their result is kept. A clip has its new version at once.
    const isKept = makings.some(({ clips }) => clips.length > 0)
    const paid = isKept ? orders : orders.filter(({ kind }) => (list.kinds[kind]?.moment ?? 'onApply') === 'onApply')
    const sum = (less: number) =>
      paid
        .map((order) => priceIn(list, { ...order, seconds: order.seconds && Math.max(0.01, order.seconds - less) }))
        .reduce((one, other) => one + other, 0)
    return { price: sum(0), least: sum(sameSeconds) }
  }
}

/** A look costs what its entries do, each paid once for the same photo. */
async function priceOfLook(
  entries: readonly string[],
  items: ReadonlyMap<string, PricedItem>,
  photo: string,
): Promise<JobPrice> {
  const bytes = await digestOf(photo)
  const once = [...new Set(entries)].map((entry) => {
    const price = items.get(entry)?.credit
    if (price === undefined) throw new GenerationError(400, 'bad_request', `Nobody can try on "${entry}"`)
    return { receipt: createHash('sha256').update(entry).update(bytes).digest('hex'), price }
  })
  const price = once.reduce((sum, one) => sum + one.price, 0)
  return { price, least: price, once: once.filter((one) => one.price > 0) }
}

/** Read in pieces: the server answers everybody else meanwhile. */
async function digestOf(photo: string): Promise<Buffer> {
  if ((await stat(photo)).size > largestPicture) throw new GenerationError(415, 'bad_media', 'Too large for a picture')
  const hash = createHash('sha256')
  for await (const piece of createReadStream(photo)) hash.update(piece)
  return hash.digest()
}

/** Whether a request asks for the item that it names, and not for something else at its price. */
function isRequestFor(item: PricedItem, { makings, parameters }: JobRequest): boolean {
  const { flow, template = '', steps, prompt = '' } = item
  if (flow) return makings.every(({ what }) => what === flow)
  const asked = stepsOf({ parameters })
  if (!steps) {
    const isClip = makings.every(({ what }) => what === 'clip') && textOf(parameters.flow_id) === template
    return isClip && asked.every((step) => fits(prompt, step.prompt))
  }
  const isSame = (own: Step, other: Step | undefined) =>
    own.model === other?.model &&
    JSON.stringify(own.inputs) === JSON.stringify(other.inputs) &&
    fits(own.prompt, other.prompt)
  return steps.length === asked.length && steps.every((own, index) => isSame(own, asked[index]))
}

/** A person's own texts stand where a template says USER_INPUT. */
function fits(template: string, prompt: string): boolean {
  let at = 0
  const parts = template.split(/USER_INPUT\d*/)
  for (const [index, part] of parts.entries()) {
    const found = index === parts.length - 1 && index > 0 ? prompt.lastIndexOf(part) : prompt.indexOf(part, at)
    if (found < at || (index === 0 && found > 0)) return false
    at = found + part.length
  }
  return at === prompt.length
}

/** What the content says of prices, by the path of its item or the id of its flow. */
function readPricedItems(contentFolder: string): Map<string, PricedItem> {
  const found = new Map<string, PricedItem>()
  for (const path of readdirSync(contentFolder, { recursive: true, encoding: 'utf8' })) {
    if (!/^assets\/rfw\/[^/]+\.content\.json$|^packages\/.+\/config\.json$/.test(path)) continue
    try {
      // One list may only point at what another one prices.
      for (const [key, item] of itemsIn(path, join(contentFolder, path))) found.set(key, { ...found.get(key), ...item })
    } catch (error) {
      console.error(`The prices in ${path} cannot be read: its items cost what their kind does`, error)
    }
  }
  return found
}

function itemsIn(path: string, file: string): [string, PricedItem][] {
  const json: unknown = JSON.parse(readFileSync(file, 'utf8'))
  const lists = isJsonObject(json) && json.lists ? objectsIn(json.lists) : objectsIn([{ sections: json }])
  return lists.flatMap(([, { root = path.slice(0, path.lastIndexOf('/') + 1), sections }]) =>
    objectsIn(sections).flatMap(([, { data, flowTemplate }]) => [
      ...objectsIn(data).map(([key, item]): [string, PricedItem] => [itemPathOf(String(root), key), pricedItem(item)]),
      ...objectsIn([flowTemplate]).map(([, flow]): [string, PricedItem] => {
        const id = String(flow.flowId)
        return [id, { ...pricedItem({ credit: flow.credit }), flow: id }]
      }),
    ]),
  )
}

const objectsIn = (value: unknown): [string, JsonObject][] =>
  Object.entries(value ?? {}).filter((entry): entry is [string, JsonObject] => isJsonObject(entry[1]))

function pricedItem({ credit, creditPerSec, model, feature, flowId, steps, prompt }: JsonObject): PricedItem {
  return {
    ...(typeof credit === 'number' && { credit: Math.trunc(credit) }),
    ...(typeof creditPerSec === 'number' && { creditPerSec }),
    ...(typeof model === 'string' && { model }),
    ...(allTools.some(({ kind }) => kind === feature) && { kind: feature as JobKind }),
    ...(typeof flowId === 'string' && { template: flowId }),
    ...(Array.isArray(steps) && { steps: stepsOf({ parameters: { steps } }) }),
    ...(isJsonObject(prompt) && typeof prompt.en === 'string' && { prompt: prompt.en }),
  }
}
