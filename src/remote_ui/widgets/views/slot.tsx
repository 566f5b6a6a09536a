import { isValidElement, useContext } from 'react'
import { mapOf, numberOf, type Read, type Value } from '@/remote_ui/widgets/arguments'
import { RfwSlots, type SlotArguments, type SlotScalar } from '@/remote_ui/widgets/types'

/** Why the arguments of a slot cannot be handed on, or the arguments. */
type SlotReading = { args: SlotArguments } | { nested: string }

const scalarOf = (value: Value): SlotScalar | null =>
  typeof value === 'string' || typeof value === 'boolean' ? value : (numberOf(value) ?? null)

export const slotArguments: Read<SlotReading> = (all, name) => {
  const args: Record<string, SlotScalar | (SlotScalar | null)[]> = {}
  for (const [key, value] of Object.entries(mapOf(all[name]) ?? {})) {
    if (mapOf(value) || isValidElement(value)) return { nested: key }
    const plain = Array.isArray(value) ? value.map(scalarOf) : scalarOf(value)
    if (plain !== null) args[key] = plain
  }
  return { args }
}

/** A piece of native interface that the page around the layout offers. A misused one throws: the next copy may be right. */
export function Slot({ name, args }: { name: string; args: SlotReading }) {
  const slots = useContext(RfwSlots)
  if (!slots) throw new Error(`AppSlot "${name}" has no RfwSlots above it, so no page offers this slot.`)
  const build = Object.hasOwn(slots, name) ? slots[name] : undefined
  if (!build) {
    const offered = Object.keys(slots).join(', ')
    throw new Error(`AppSlot "${name}" names a slot this page does not offer (it offers: ${offered}).`)
  }
  if ('nested' in args)
    throw new Error(
      `AppSlot "${name}": args.${args.nested} is a map; slot args are flat (a scalar or a list of scalars).`,
    )
  return build(args.args)
}
