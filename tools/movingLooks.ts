// Writes the lists of the video editor's transitions, effects, animations, easings and voice effects: `node tools/run.mjs tools/movingLooks.ts`.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { keyframeEasings } from '@/engine/film/film'
import { ownSeconds } from '@/engine/film/moving/animations'
import { sectionsOf, texts, updatedAt, writeJson } from './content/catalogue'
import { animations, easingFamilies, easingWays, type Group, movingEffects, transitions } from './content/movingLooks'
import { mends, voices, voiceTile } from './content/voiceEffects'

const folder = 'public/packages/gui_editor_video/assets'

type Cards = Record<string, object>
const cardsOf = <T>(entries: Readonly<Record<string, T>>, card: (entry: T, file: string) => object): Cards =>
  Object.fromEntries(
    Object.entries(entries).map(([name, entry]) => {
      const file = `${name}.glsl`
      return [`glsl/${file}`, { ...card(entry, file), attachments: [file] }]
    }),
  )
const write = (name: string, sections: Record<string, { title: string; cards: Cards }>) =>
  writeJson(`${folder}/${name}/config.json`, { updatedAt, ...sectionsOf(sections) })

/** Entries whose texts tell how long they take. */
const timedCards = (catalogue: string, { names }: Group): Cards =>
  cardsOf(names, (name, file) => ({
    name: texts(name),
    defaultDurationSec: ownSeconds(readFileSync(`${folder}/${catalogue}/glsl/${file}`, 'utf8')),
  }))

write('video_transitions', { All: { title: transitions.title, cards: timedCards('video_transitions', transitions) } })

write(
  'effects',
  Object.fromEntries(
    Object.entries(movingEffects).map(([group, { title, names }]) => [
      group,
      { title, cards: cardsOf(names, (name) => ({ name: texts(name) })) },
    ]),
  ),
)

write(
  'animations',
  Object.fromEntries(
    Object.entries(animations).map(([slot, group]) => [
      slot,
      { title: group.title, cards: timedCards('animations', group) },
    ]),
  ),
)

/** "Smooth · start": the words of a family and of a way agree with each other in no language, so they stand apart. */
function easingName(easing: string): Record<string, string> {
  const [, way, family] = /^ease(InOut|In|Out)(.+)$/.exec(easing) ?? []
  if (!way || !family) return texts('Even')
  const ways = texts(easingWays[way]!)
  return Object.fromEntries(
    Object.entries(texts(easingFamilies[family]!)).map(([language, text]) => [language, `${text} · ${ways[language]}`]),
  )
}
write('keyframe_easings', {
  All: {
    title: 'All',
    cards: Object.fromEntries(
      keyframeEasings.map((easing) => [easing, { name: easingName(easing), attachments: [easing] }]),
    ),
  },
})

mkdirSync(`${folder}/audio_filters`, { recursive: true })
const voiceCards = (effects: typeof voices): Cards =>
  Object.fromEntries(
    Object.entries(effects).map(([id, effect]) => {
      writeFileSync(`${folder}/audio_filters/${id}.svg`, voiceTile(effect, effects === mends))
      return [`${id}.svg`, { name: texts(effect.name), attachments: [id] }]
    }),
  )
write('audio_filters', {
  voices: { title: 'Voices', cards: voiceCards(voices) },
  mends: { title: 'Improve (sound)', cards: voiceCards(mends) },
})
