/*
 * Turns a look into the steps of one job. It first tries a single prompt for all changes, which
 * needs each entry to be one Gemini step on the user's photo and each change to be put into a line
 * of words. If either fails, the entries' own steps are strung together with their sources
 * renumbered. The table of kinds serves the single prompt twice: its markers test whether an
 * entry's prompt reads as expected, and its other phrases name what must stay as it is.
 */
import { isJsonObject } from '@/app/json'
import type { JobStep } from '@/content/catalogue'
import { type ChangeKind, changeKindOf, type EntrySelection, type Look } from '@/funnel_stylmo/looks/look'
import { longestPrompt, longestTemplate } from '@/jobs/longestPrompt'

/** What each kind of change leaves alone when a look does not have it, and what the prompt of such an entry has to say. */
const kinds: Readonly<Record<ChangeKind, { readonly held: string; readonly marker: string }>> = {
  hairStyle: {
    held: 'the hair cut, its length and its layering',
    marker: "Modify ONLY the user's hair to a precision-cut",
  },
  hairColor: { held: 'the hair colour', marker: "Modify ONLY the user's hair color to" },
  makeup: { held: 'the makeup', marker: 'blending eyeshadow, liner, lipstick, and blush' },
  clothes: { held: 'the clothing and outfit', marker: 'Adaptively replace ONLY the visible clothing' },
  nails: { held: 'the nails', marker: 'nail design and polish' },
  retouch: { held: 'the skin texture and complexion', marker: 'Modify ONLY ' },
}
const always = [
  'facial identity and facial features',
  'expression',
  'pose and body structure',
  'camera framing and crop',
  'lighting',
  'background',
]

/** The steps of one job that makes the whole look: all changes in one pass where they can be told together, else a chain. */
export function lookSteps(look: Look): JobStep[] {
  // A look of one change has no combined prompt, so it runs with the entry's own steps.
  const combined = combinedPromptStep(look)
  return combined ? [combined] : chainLookSteps(look)
}

export function combinedPromptStep(look: Look): JobStep | null {
  const steps = look.map(singleImageStep)
  // An empty look passes `every` too, but `combinedLookPrompt` gives null below two changes, so
  // further down there is a last step to read.
  const prompt = steps.every(Boolean) && combinedLookPrompt(look)
  if (!prompt) return null
  // The last entry decides the outputs; without a list there the key is left out.
  const outputs = steps.at(-1)?.outputs
  return {
    engine: 'gemini',
    inputs: [{ source: 'user:image', role: 'image' }],
    prompt,
    ...(Array.isArray(outputs) && { outputs }),
  }
}

/** The step of an entry that needs only one, which takes the photo and gives one picture. */
function singleImageStep({ entry: { item } }: EntrySelection): JobStep | null {
  // No step at all, or a second one, rules the entry out: a combined prompt can stand in only for
  // a single call.
  const [step, ...others] = item.steps ?? []
  if (!step || others.length || step.engine !== 'gemini') return null
  const { inputs, outputs } = step
  if (!Array.isArray(inputs) || inputs.length !== 1) return null
  const [input] = inputs
  if (!isJsonObject(input) || input.source !== 'user:image') return null
  // Outputs may be undeclared, or a list of at most one.
  return outputs === undefined || (Array.isArray(outputs) && outputs.length < 2) ? step : null
}

export function combinedLookPrompt(look: Look): string | null {
  if (look.length < 2) return null
  const lines = look.map(changeLine)
  // One change that cannot be told sends the whole look to the chain, so that it is not silently
  // missing from the prompt.
  if (lines.includes(null)) return null
  const changed = new Set(look.map(kindOf))
  // For a cut, a colour and a retouch this leaves the makeup, the clothing and the nails, in the
  // order of the table. A kind that is changed must not be listed, or the prompt would contradict
  // itself.
  const held = Object.entries(kinds).flatMap(([kind, one]) => (changed.has(kind as ChangeKind) ? [] : one.held))
  const isHairNew = changed.has('hairStyle') && changed.has('hairColor')
  const text = [
    'Edit the input photo. Apply exactly these changes, all of them, in one pass:\n\n',
    lines.map((line) => `- ${line}`).join('\n'),
    `\n\nHold ALL of the following completely unchanged from the input photo: ${[...always, ...held].join(', ')}.\n`,
    isHairNew
      ? '\nThe hair cut and the hair colour both apply to the SAME hair and are independent of each other: change the shape AND the pigment. Neither one replaces or overrides the other, and both must be clearly visible.\n'
      : '',
    '\nEvery change listed above must be clearly visible in the result. Applying some and skipping others is a failure. Change nothing that is not listed above. Return one photorealistic image of the final result.',
  ].join('')
  // The limit is the sum of both lengths, and a text of exactly that length still passes. A longer
  // one falls back to the chain.
  return text.length > longestPrompt + longestTemplate ? null : text
}

const kindOf = ({ category, section }: EntrySelection) => changeKindOf(category, section)

/** One change in words, or nothing when the entry's own prompt does not tell it as expected. */
export function changeLine(change: EntrySelection): string | null {
  const { entry, section } = change
  const steps = entry.item.steps ?? []
  // An entry with several steps, or without a text prompt, gets an empty prompt and so fails the
  // checks below.
  const prompt = steps.length === 1 && typeof steps[0]!.prompt === 'string' ? steps[0]!.prompt : ''
  const kind = kindOf(change)
  // Retouches leave before the checks because their line is cut from the prompt itself and needs
  // neither a name nor a section.
  if (kind === 'retouch') return skinLine(prompt)
  const name = entry.item.metadata.name?.en
  // Other prompts must name their section in brackets, as in "(casual style)". A hair colour
  // prompt is excused from that; its brackets may hold an undertone instead.
  const isTold = kind === 'hairColor' || prompt.includes(`(${section} `)
  if (!name || !isTold || !prompt.includes(name) || !prompt.includes(kinds[kind].marker)) return null
  switch (kind) {
    case 'hairStyle': {
      // These sections name a part of the hair; any other one, such as "style", is told as
      // "hairstyle".
      const word = ['bangs', 'volume', 'length'].includes(section) ? section : 'hairstyle'
      return `Hair cut -> a precision-cut ${name} (${word}). This changes the SHAPE, LENGTH and LAYERING of the hair.`
    }
    case 'hairColor': {
      // A prompt with "red (warm undertone)" gives the shade "red (warm undertone)"; without such
      // brackets the name stands alone.
      const [undertone] = /\(\w+ undertone\)/.exec(prompt) ?? []
      const shade = undertone ? `${name} ${undertone}` : name
      return `Hair colour -> ${shade}, with natural shine and realistic highlights. This changes PIGMENT only.`
    }
    case 'clothes':
      return `Outfit -> ${name} (${section} style). If the photo is a close-up or portrait, change only the visible upper clothing; if it is full-body, replace the whole outfit down to matching shoes.`
    case 'nails':
      return `Nails -> manicured ${name} (${section} style) nail design and polish with a smooth gel finish.`
    case 'makeup':
      return `Makeup -> ${name} (${section} look): eyeshadow, liner, lipstick and blush blended cleanly onto the skin. This changes COSMETICS only — not facial shape or eye colour.`
  }
}

/**
 * Takes what follows the marker, up to " Preserve". "Modify ONLY the skin: make it fresh. Preserve
 * all else." becomes "Skin -> Skin: make it fresh." The `s` flag lets the cut run across line
 * breaks. Without the marker nothing is left and null comes back.
 */
function skinLine(prompt: string): string | null {
  const [, rest = ''] = prompt.split(kinds.retouch.marker)
  const part = rest
    .replace(/ Preserve.*/s, '')
    .trim()
    .replace(/^the /, '')
  return part ? `Skin -> ${part[0]!.toUpperCase()}${part.slice(1)}` : null
}

/** The entries' own steps behind each other: each entry works on what the one before has made. */
export function chainLookSteps(look: Look): JobStep[] {
  const chain: JobStep[] = []
  for (const { entry } of look) {
    // Both are fixed before this entry adds steps: `base` is where its own numbering starts, and
    // `photo` is the last picture of the entries before it.
    const [base, photo] = [chain.length, chain.length ? `step:${chain.length - 1}` : 'user:image']
    // With one step already in the chain, "user:image" becomes "step:0" and the entry's own
    // "step:0" becomes "step:1". Other sources stay as they are.
    const moved = (source: unknown) => {
      if (source === 'user:image') return photo
      const [, number] = (typeof source === 'string' && /^step:(\d+)$/.exec(source)) || []
      // The number is still text here, so "0" counts as found.
      return number ? `step:${base + Number(number)}` : source
    }
    for (const step of entry.item.steps ?? []) {
      const { inputs } = step
      const rebased = Array.isArray(inputs)
        ? inputs.map((input) => (isJsonObject(input) ? { ...input, source: moved(input.source) } : input))
        : inputs
      // A copy goes into the chain, because the step belongs to the catalogue and other looks use
      // it too.
      chain.push({ ...step, ...(inputs !== undefined && { inputs: rebased }) } as JobStep)
    }
  }
  return chain
}
