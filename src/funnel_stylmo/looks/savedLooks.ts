/*
 * Keeps saved looks in one JSON file with a small picture beside it for each, and turns them back
 * into catalogue entries. What is read from the file is checked field by field before it counts as
 * a look. Saving and deleting go through the store, whose change signal makes the hook load again
 * and pass the list to its users through a shared notifier. Stored looks hold only ids and names,
 * so they must be resolved against the catalogues before they can be worn.
 */
import { useEffect } from 'react'
import { platform, service } from '@/app/environment'
import { UserFacingError } from '@/app/errors'
import { isJsonObject } from '@/app/json'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { loadStyleCatalogue, selectionsNamed } from '@/funnel_stylmo/looks/catalogue'
import {
  colorSection,
  isLookCategory,
  type Look,
  type LookOperation,
  lookName,
  lookSignature,
  withChange,
} from '@/funnel_stylmo/looks/look'
import { textsOf } from '@/l10n/useTexts'
import { smallPicture } from '@/media/views/thumbnails'
import { nextTimeMs } from '@/platform/files'
import { useValue, ValueNotifier } from '@/platform/notifier'
import { JsonStore } from '@/storage/jsonStore'

/** A look that somebody keeps, to wear it again on other photos. */
export interface SavedLook {
  readonly id: string
  readonly name: string
  /** A small picture of whoever wore it. */
  readonly thumbnailPath: string
  readonly savedAtMs: number
  readonly operations: readonly LookOperation[]
}

const looksFile = 'looks/looks.json'
const thumbnailSide = 320

const store = service(
  () =>
    new JsonStore<readonly SavedLook[]>(looksFile, {
      empty: [],
      read: readLooks,
      recover: () => [],
      print: (looks) => JSON.stringify({ looks }),
    }),
)

/** One look that cannot be read costs only itself. */
function readLooks(json: unknown): readonly SavedLook[] {
  // A wrong outer form fails the whole read, unlike a single bad look, which is only left out.
  if (!isJsonObject(json) || !Array.isArray(json.looks)) throw new SyntaxError(`${looksFile} holds no list of looks`)
  return json.looks.flatMap((entry) => {
    const look = readLook(entry)
    if (!look) logWarning('A saved look cannot be read and is left out', entry)
    return look ?? []
  })
}

function readLook(entry: unknown): SavedLook | null {
  // The id and the time cannot be replaced, so a look without them is dropped. A missing name is
  // made from the operations instead.
  if (!isJsonObject(entry) || typeof entry.id !== 'string' || typeof entry.savedAtMs !== 'number') return null
  const operations = readOperations(entry.operations)
  if (!operations?.length) return null
  const { id, savedAtMs, name, thumbnailPath } = entry
  return {
    id,
    name: typeof name === 'string' ? name : lookName(operations),
    thumbnailPath: typeof thumbnailPath === 'string' ? thumbnailPath : '',
    savedAtMs,
    operations,
  }
}

/** Changes as they are stored; null for something else. */
export function readOperations(list: unknown): readonly LookOperation[] | null {
  if (!Array.isArray(list)) return null
  const operations = list.map((entry): LookOperation | null => {
    if (!isJsonObject(entry)) return null
    // The id stands in only for an absent name; a name of null or a number makes the change
    // unreadable.
    const { itemId, area, section, name = itemId } = entry
    const isWhole = [itemId, area, section, name].every((text) => typeof text === 'string')
    return isWhole ? ({ itemId, area, section, name } as LookOperation) : null
  })
  // One bad change rejects the whole list, since the rest would be a different look.
  return operations.includes(null) ? null : (operations as LookOperation[])
}

/**
 * Shared by all users of the hook, so a component that mounts later starts with the list that was
 * loaded last.
 */
const known = service(() => new ValueNotifier<readonly SavedLook[] | null>(null))

/** All saved looks, the newest first; null until they are read. */
export function useSavedLooks(): readonly SavedLook[] | null {
  useEffect(() => {
    // Runs on mount and after each change of the store. When it fails, the value stays as it was.
    const load = () =>
      void store()
        .load()
        .then(
          (looks) => {
            known().value = looks
          },
          (error) => logWarning('The saved looks could not be read', error),
        )
    load()
    // What `listen` returns goes to React as the clean-up of this effect.
    return store().changes.listen(load)
  }, [])
  return useValue(known())
}

export const savedLookNamed = async (id: string): Promise<SavedLook | null> =>
  (await store().load()).find((look) => look.id === id) ?? null

/** Keeps what is worn on this picture. The same look is kept once: then false comes back with the one that is there. */
export async function saveLook(
  operations: readonly LookOperation[],
  picture: string,
): Promise<{ look: SavedLook; isNew: boolean }> {
  // The signature follows the order of the changes: "red>bob" and "bob>red" are kept as two looks.
  const signature = lookSignature(operations)
  const old = (await store().load()).find((look) => lookSignature(look.operations) === signature)
  if (old) return { look: old, isNew: false }
  const savedAtMs = nextTimeMs()
  // The same number serves as id, as file name of the picture and as time of saving.
  const id = String(savedAtMs)
  const look = { id, name: lookName(operations), thumbnailPath: `looks/${id}.png`, savedAtMs, operations }
  const small = await smallPicture(picture, thumbnailSide)
  // The picture is written before the look is listed. If writing fails, the call rejects and no
  // look is added.
  if (small) await platform().files.write(look.thumbnailPath, await platform().codec.encode(small, 'png'))
  // Putting it in front is what keeps the list newest first.
  await store().update((looks) => [look, ...looks])
  // Any section of the hair area except the colour section counts as a cut. A part that the look
  // lacks is left out of the event.
  const hair = (isColour: boolean) =>
    operations.find(({ area, section }) => area === 'hair' && (section === colorSection) === isColour)?.itemId
  const [style, color] = [hair(false), hair(true)]
  logAnalyticsEvent('sty_look_save', { ...(style && { style }), ...(color && { color }), ops: operations.length })
  return { look, isNew: true }
}

export async function deleteSavedLook({ id, thumbnailPath }: SavedLook): Promise<void> {
  // For an unknown id the same array goes back, not a copy.
  await store().update((looks) => (looks.some((one) => one.id === id) ? looks.filter((one) => one.id !== id) : looks))
  // The picture goes last, so a failed update does not leave a listed look without it.
  if (thumbnailPath) await platform().files.remove(thumbnailPath)
}

/** A look names something that the catalogues no longer have. */
export class LookItemUnknown extends UserFacingError {
  /**
   * The error's own message is in plain English, while `userMessage` comes from the app's texts.
   */
  override name = 'LookItemUnknown'
  constructor(readonly item: string) {
    super(`The catalogues have no "${item}"`)
  }
  get userMessage(): string {
    return textsOf('stylmo').lookNoLongerAvailable({ item: this.item })
  }
}

/** The entries that a stored look names, one of each kind. */
export async function resolveLook(operations: readonly LookOperation[]): Promise<Look> {
  // The changes are added one by one in their stored order, because `withChange` lets a later one
  // replace an earlier one of its kind.
  let look: Look = []
  for (const { itemId, area, name } of operations) {
    // The stored section is not used: the entry is found by area and id, and takes the section
    // where the catalogue has it now.
    const [change] = isLookCategory(area) ? selectionsNamed([itemId], area, await loadStyleCatalogue(area)) : []
    // An unknown area ends here as well. The whole look is refused, so nobody wears only a part of
    // it unawares.
    if (!change) throw new LookItemUnknown(name)
    look = withChange(look, change)
  }
  return look
}
