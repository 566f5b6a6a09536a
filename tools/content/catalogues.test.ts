/*
 * Checks the JSON catalogues under `public` against the code and the media files that they refer
 * to. The small readers at the top turn each file into a pair of label and parsed content, and the
 * label tells in a failure which catalogue is at fault. The tests then compare both sides: files
 * on disk, page ids, languages, voice effects, templates, looks and styles. Many of them collect
 * the offending entries and expect an empty list, so that a failure prints all of them together.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { clipTemplates } from '@server/generator/templates/templates'
import { outfitOf } from '@server/generator/tryOnStyles'
import { beforeAll, describe, expect, it } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { JsonObject } from '@/app/json'
import { pageIds } from '@/app/routing/pageId'
import { type ContentData, parseContentFile, parseContentSections } from '@/content/catalogue'
import { voiceEffects } from '@/engine/audio/voiceEffects'
import type { Engine } from '@/engine/engine'
import { readFaceShapeProfile, readSeasonProfile } from '@/funnel_stylmo/analysis/profiles'
import { catalogueFile, parseStyleCatalogue, selectionsIn } from '@/funnel_stylmo/looks/catalogue'
import { changeKindOf, type LookCategory, lookCategories } from '@/funnel_stylmo/looks/look'
import { changeLine, lookSteps } from '@/funnel_stylmo/looks/lookSteps'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { leftInEnglish } from '../check-texts'
import { completeLanguages } from '../languages'

// The engine is an empty object behind a cast, so a test that called one of its methods would
// throw.
beforeAll(() => setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine)))

/**
 * The path is relative to the working directory, so the tests must be started from the folder that
 * holds `public`. A missing file or broken JSON throws and fails the calling test.
 */
const read = (path: string): JsonObject => JSON.parse(readFileSync(`public/${path}`, 'utf8'))
/**
 * One file can hold several lists, and each becomes a catalogue of its own, labelled like
 * "avatars: thumbnails".
 */
const lists = (name: string): [string, ContentData][] => {
  const json = read(`assets/rfw/${name}.content.json`)
  return Object.keys(json.lists as object).map((list) => [`${name}: ${list}`, parseContentFile(json, list)])
}
const older = (path: string): [string, ContentData] => [path, parseContentSections(path, read(path))]

/**
 * A function and not a constant, so that the files are read inside a test, after `beforeAll` has
 * set the environment.
 */
const catalogues = (): [string, ContentData][] => [
  ...['avatars', 'aivideofilter', 'motion'].flatMap(lists),
  older('packages/funnel_aicreate/assets/imgen/styles/config.json'),
  older('packages/funnel_aicreate/assets/imgen/inspirations/config.json'),
  older('packages/gui_editor/assets/text_overlay/config.json'),
  older('packages/gui_editor_video/assets/lottie_texts/config.json'),
  older('packages/funnel_logomaker/assets/logo_maker/styles/config.json'),
  older('packages/gui_editor/assets/filters/config.json'),
  older('packages/gui_editor/assets/effects/config.json'),
  ...['video_transitions', 'animations', 'effects', 'audio_filters', 'music', 'stickers', 'ai_video_editing'].map(
    (name) => older(`packages/gui_editor_video/assets/${name}/config.json`),
  ),
  ...lookCategories.map((category) => older(catalogueFile(category))),
]

/**
 * Only tells the compiler which root key to expect; the cast checks nothing at run time.
 */
type Table<Root extends string> = { [root in Root]: { data: Record<string, JsonObject> } }

describe('the bundled catalogues', () => {
  it('name only pictures, clips and pages that exist, each once in its section', () => {
    for (const [name, { sections }] of catalogues()) {
      expect(sections.length, name).toBeGreaterThan(0)
      for (const section of sections) {
        const files = section.mediaItems.map(({ filePath }) => filePath)
        expect(files.length, `${name}, ${section.name}`).toBeGreaterThan(0)
        // A set drops duplicates, so a file listed twice in a section makes it smaller than the
        // list.
        expect(new Set(files).size).toBe(files.length)
        expect(files.filter((file) => !existsSync(`public/${file}`))).toEqual([])
        // Cuts the first character, so that a path like "/page" is compared as "page". Items
        // without a route add nothing.
        const routes = section.mediaItems.flatMap(({ route }) => (route ? [route.path.slice(1)] : []))
        expect(routes.filter((page) => !pageIds.includes(page as never))).toEqual([])
      }
    }
  })

  it('say everything in every language, and leave only names in English', () => {
    // Simplified Chinese shows "zh".
    const codes = completeLanguages('src/l10n/texts').filter((code) => code !== 'zh_Hans')
    const faults = readdirSync('public', { recursive: true, encoding: 'utf8' })
      .filter((file) => file.endsWith('.json'))
      .flatMap((file) => {
        const found: string[] = []
        // The reviver serves as a walk over all values, from the innermost outwards, and the
        // parsed result is thrown away. It must return each value: undefined would delete the key,
        // and a text's object would have lost its `en` by the time it is visited itself.
        JSON.parse(readFileSync(`public/${file}`, 'utf8'), (key, value) => {
          // Prompts are for the generator.
          if (typeof value?.en !== 'string' || key === 'prompt') return value
          // Codes are written with an underscore and the JSON keys with a hyphen, so `zh_Hant` is
          // looked up as `zh-Hant`. An empty text counts as absent too.
          const absent = codes.filter((code) => !value[code.replace('_', '-')])
          found.push(...[...absent, ...leftInEnglish(value)].map((code) => `${file}, ${value.en}: ${code}`))
          return value
        })
        return found
      })
    expect(faults).toEqual([])
  })

  it('offer music that is there, and every voice effect once', () => {
    const attached = (name: string) =>
      older(`packages/gui_editor_video/assets/${name}/config.json`)[1].sections.flatMap(({ mediaItems }) =>
        mediaItems.map(({ metadata }) => metadata.attachments![0]!),
      )
    expect(attached('music').filter((file) => !existsSync(`public/assets/music/${file}`))).toEqual([])
    // Both sides are sorted, so the catalogue's order is free, while a missing, unknown or
    // repeated effect breaks the equality.
    expect(attached('audio_filters').toSorted()).toEqual(Object.keys(voiceEffects).toSorted())
  })

  it('offer each template for clips that the generator has', () => {
    const [, { sections }] = older('packages/gui_editor_video/assets/ai_video_editing/config.json')
    const offered = sections.flatMap(({ mediaItems }) => mediaItems.map(({ metadata }) => metadata.flowId))
    expect(offered.sort()).toEqual(Object.keys(clipTemplates).sort())
  })

  it('offer to try on what the generator knows, in prompts that a combined look is told from', () => {
    const offered = lookCategories.flatMap((category) => {
      const path = catalogueFile(category)
      return selectionsIn(category, parseStyleCatalogue(path, read(path)))
    })
    // Here it only matters that the lookup by file path does not throw; its result is not
    // compared.
    for (const { entry } of offered) expect(() => outfitOf([entry.item.filePath])).not.toThrow()
    expect(offered.filter((one) => changeLine(one) === null).map(({ entry }) => entry.id)).toEqual([])
    const longest = offered.filter(({ category }) => category === 'retouch')
    // Later entries overwrite earlier ones, which leaves one selection for each kind of change.
    // Together with all the retouch selections they form a very full look, which must still fit
    // into a single step.
    const kinds = new Map(offered.map((one) => [changeKindOf(one.category, one.section), one]))
    expect(lookSteps([...kinds.values(), ...longest])).toHaveLength(1)

    const idsOf = (area: LookCategory) => offered.flatMap(({ category, entry }) => (category === area ? entry.id : []))
    const { seasons } = read('packages/funnel_stylmo/assets/seasons/config.json') as Table<'seasons'>
    const { shapes } = read('packages/funnel_stylmo/assets/faceshapes/config.json') as Table<'shapes'>
    const profiles = Object.entries(seasons.data).map(([id, record]) => readSeasonProfile(id, record))
    const faces = Object.entries(shapes.data).map(([id, record]) => readFaceShapeProfile(id, record))
    // Gives the recommended ids that the category lacks. A profile that recommends nothing passes.
    const named = (ids: string[][], area: LookCategory) => ids.flat().filter((id) => !idsOf(area).includes(id))
    expect(
      named(
        profiles.map(({ recommendedColorIds: ids }) => [...ids]),
        'hair',
      ),
    ).toEqual([])
    expect(
      named(
        profiles.map(({ recommendedMakeupIds: ids }) => [...ids]),
        'makeup',
      ),
    ).toEqual([])
    expect(
      named(
        profiles.map(({ recommendedNailIds: ids }) => [...ids]),
        'nails',
      ),
    ).toEqual([])
    expect(
      named(
        profiles.map(({ recommendedClothesIds: ids }) => [...ids]),
        'clothes',
      ),
    ).toEqual([])
    // Styles for face shapes and colours for seasons are both looked up among the hair entries.
    expect(
      named(
        faces.map(({ recommendedStyleIds: ids }) => [...ids]),
        'hair',
      ),
    ).toEqual([])
  })

  it('give every avatar the category of its section, which links and result pages look for', () => {
    const { sections } = parseContentFile(read('assets/rfw/avatars.content.json'), 'thumbnails')
    for (const { name, mediaItems } of sections) {
      // Takes the file name up to its first underscore: "a/b/cat_01.webp" gives "cat". The set
      // must then hold the section's name and nothing else, so an empty section fails as well.
      const categories = mediaItems.map(({ filePath }) => filePath.split('/').at(-1)!.split('_')[0])
      expect(new Set(categories)).toEqual(new Set([name]))
    }
  })

  it('let every idea name a style that the style list has, since the two are matched by name', () => {
    const [, styles] = older('packages/funnel_aicreate/assets/imgen/styles/config.json')
    const [, ideas] = older('packages/funnel_aicreate/assets/imgen/inspirations/config.json')
    const names = styles.sections[0]!.mediaItems.map(({ metadata }) => metadata.name?.en)
    // "-" is accepted beside the style names. Only the first section of either file is compared.
    for (const { styleConfig } of ideas.sections[0]!.mediaItems)
      expect(['-', ...names]).toContain(styleConfig?.defaultStyle)
  })
})
