/*
 * Turns the text of a filter chain into functions and passes a sound through them from left to
 * right. Filter and option names are checked for the whole chain before the first filter runs,
 * whereas option values are converted when a filter asks for them.
 */
import { type FilterOptions, filters } from '@/engine/audio/filters'
import type { Sound } from '@/engine/audio/sound'
import { PlatformError } from '@/platform/errors'

/** The filters of a chain such as "highpass=f=300,aecho=0.8:0.88:6:0.4", one after the other. */
export function filtered(sound: Sound, chain: string): Sound {
  return readChain(chain).reduce((result, step) => step(result), sound)
}

function readChain(chain: string): ((sound: Sound) => Sound)[] {
  return chain.split(',').map((part) => {
    const [name = '', ...rest] = part.trim().split('=')
    const filter = filters[name]
    if (!filter) throw new PlatformError('invalid-argument', `There is no sound filter "${name}"`)
    const names = Object.keys(filter.options)
    // A copy, so that given values do not overwrite the defaults that later chains share.
    const texts = { ...filter.options }
    const given = rest.join('=')
    for (const [place, option] of (given ? given.split(':') : []).entries()) {
      const [first = '', value] = option.split('=')
      // Without "=" the place decides: in "aecho=0.8:0.88" the second text becomes "out".
      const key = value === undefined ? names[place] : first
      if (key === undefined || !(key in texts))
        throw new PlatformError('invalid-argument', `The sound filter "${name}" has no option "${option}"`)
      texts[key] = value ?? first
    }
    const options: FilterOptions = {
      text: (key) => texts[key]!,
      list: (key) => texts[key]!.split('|').map(numberIn),
      number: (key) => numberIn(texts[key]!),
    }
    return (sound) => filter.apply(sound, options)
  })
}

/** "0.4", "44100*1.5", or a level such as "-15dB". */
function numberIn(text: string): number {
  // "-6dB" gives about 0.501 and "44100*1.5" gives 66150. An empty factor becomes NaN, since
  // Number('') would count it as 0.
  const value = text.endsWith('dB')
    ? 10 ** (Number(text.slice(0, -2)) / 20)
    : text.split('*').reduce((product, factor) => product * (factor.trim() ? Number(factor) : Number.NaN), 1)
  if (!Number.isFinite(value)) throw new PlatformError('invalid-argument', `"${text}" is no number`)
  return value
}
