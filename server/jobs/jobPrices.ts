import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { priceListFor } from '@server/functions/prices'
import { GenerationError } from '@server/jobs/generator'
import type { JobRequest } from '@server/jobs/requests'
import { ALL_FORMATS, FilePathSource, Input } from 'mediabunny'
import { isJsonObject, type JsonObject } from '@/app/json'
import { itemPathOf } from '@/content/itemPath'
import { type Order, priceIn } from '@/credits/priceList'
import { allTools } from '@/startup/allTools'

/** Devices measure the same clip a little differently. */
const sameSeconds = 0.2
/** What is charged by the length of its clips. */
const pricedByLength = ['aiChatEdit', 'aiVideoEdit']

type PricedItem = NonNullable<Order['item']>

/** What a job costs, whatever its request says of that. */
export interface JobPrice {
  price: number
  /** The least that the person may have read beside the button. */
  least: number
}

export type PriceOfJob = (request: JobRequest, inputs: Readonly<Record<string, string>>) => Promise<JobPrice>

/** Computes prices with the function of the app's buttons. */
export function jobPrices(config: Readonly<Record<string, string>>, contentFolder: string): PriceOfJob {
  const list = priceListFor(config)
  const tools = new Map(allTools.map((tool) => [tool.kind as string, tool]))
  let items: ReadonlyMap<string, PricedItem> | null = null

  return async ({ route, parameters }, inputs) => {
    const tool = tools.get(String(parameters.kind))
    if (!tool || (tool.route !== route && tool.videoRoute !== route))
      throw new GenerationError(400, 'bad_request', `"${parameters.kind}" is no kind of job that goes to ${route}`)
    const { kind } = tool
    // The others are paid for when their result is kept.
    if ((list.kinds[kind]?.moment ?? 'onApply') !== 'onApply') return { price: 0, least: 0 }
    items ??= readPricedItems(contentFolder)
    const item = items.get(String(parameters.item)) ?? items.get(String(parameters.flow_id))
    const seconds = pricedByLength.includes(kind) ? await longestSeconds(inputs) : 0
    const order = { kind, item, ...wantedOf(parameters.steps) }
    // Else a free kind would carry any other kind's work.
    if (priceIn(list, { ...order, seconds }) === 0 && Array.isArray(parameters.steps) && parameters.steps.length)
      throw new GenerationError(400, 'bad_request', `The kind "${kind}" costs nothing and brings no steps of its own`)
    return {
      price: priceIn(list, { ...order, seconds }),
      least: priceIn(list, { ...order, seconds: seconds && Math.max(0.01, seconds - sameSeconds) }),
    }
  }
}

/** What the steps ask of their results, as far as that has a price. */
function wantedOf(steps: unknown): Pick<Order, 'resolution' | 'audio'> {
  const outputs = (Array.isArray(steps) ? steps : []).flatMap((step) =>
    isJsonObject(step) && Array.isArray(step.outputs) ? step.outputs.filter(isJsonObject) : [],
  )
  return {
    resolution: outputs.some(({ resolution }) => resolution === '2K') ? '2K' : undefined,
    audio: outputs.some(({ audio }) => audio === true),
  }
}

async function longestSeconds(inputs: Readonly<Record<string, string>>): Promise<number> {
  const clips = Object.entries(inputs).filter(([name]) => name.startsWith('video'))
  return Math.max(0, ...(await Promise.all(clips.map(([, file]) => secondsOf(file)))))
}

async function secondsOf(file: string): Promise<number> {
  const input = new Input({ source: new FilePathSource(file), formats: ALL_FORMATS })
  try {
    const video = await input.getPrimaryVideoTrack()
    return await (video ?? input).computeDuration()
  } catch (error) {
    throw new GenerationError(415, 'bad_media', 'This clip cannot be read', error)
  } finally {
    input.dispose()
  }
}

/** What the content says of prices, by the path of its item or the id of its flow. */
function readPricedItems(contentFolder: string): Map<string, PricedItem> {
  const found = new Map<string, PricedItem>()
  for (const path of readdirSync(contentFolder, { recursive: true, encoding: 'utf8' })) {
    if (!/^assets\/rfw\/[^/]+\.content\.json$|^packages\/.+\/config\.json$/.test(path)) continue
    try {
      // One list may only point at what another one prices.
      for (const [key, item] of itemsIn(path, join(contentFolder, path)))
        if (Object.values(item).some((value) => value !== undefined)) found.set(key, item)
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
      ...objectsIn(data).map(([key, item]): [string, PricedItem] => [itemPathOf(String(root), key), priceFields(item)]),
      ...objectsIn([flowTemplate]).map(([, flow]): [string, PricedItem] => [String(flow.flowId), priceFields(flow)]),
    ]),
  )
}

const objectsIn = (value: unknown): [string, JsonObject][] =>
  Object.entries(value ?? {}).filter((entry): entry is [string, JsonObject] => isJsonObject(entry[1]))

function priceFields({ credit, creditPerSec, model }: JsonObject): PricedItem {
  return {
    credit: typeof credit === 'number' ? Math.trunc(credit) : undefined,
    creditPerSec: typeof creditPerSec === 'number' ? creditPerSec : undefined,
    model: typeof model === 'string' ? model : undefined,
  }
}
