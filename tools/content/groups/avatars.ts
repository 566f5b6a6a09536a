/*
 * Lists the tasks that make the avatar tiles, the banners of shelves and the JSON catalogue that
 * describes them. Templates come from shelves, and portraitOf sends their prompt with one or two
 * photos to the generator. The catalogue stores a step built from the same prompt and number of
 * people, so a tile shows what its card asks for. File names are put together both in catalogue
 * and in avatars, and the two must agree. Nothing is drawn until a task's make is called.
 */
import { pictureStep, type Section, sectionsOf, texts, updatedAt, writeJson } from '../catalogue'
import { generated, type Model, photoFile } from '../people'
import { changedBy, type Plate, save, stacked } from '../plate'
import type { Task } from '../task'
import { promptOf, root, shelves, size, type Template } from './avatars/shelves'

/** What a person would get for such a photo: tiles promise nothing that the generator does not keep. */
const portraitOf = (template: Template, who = template.who): Promise<Plate> =>
  generated({
    route: '/image/avatarize',
    parameters: { steps: pictureStep(promptOf(template), who.length) },
    inputs: Object.fromEntries(who.map((model, index) => [index ? 'image2' : 'image', photoFile(model)])),
  })

const quality = 66

/** Banners of a shelf: the same people in three of its styles, side by side. */
const heroes: Record<string, { shelf: string; who: readonly Model[]; styles: readonly string[] }> = {
  'hero_painted.webp': { shelf: 'painted', who: ['zoe'], styles: ['pop', 'oil', 'comic'] },
  'hero_places.webp': { shelf: 'places', who: ['marco'], styles: ['sunset', 'metropolis', 'forest'] },
  'hero_legends.webp': { shelf: 'legends', who: ['leyla'], styles: ['queen', 'knight', 'astronaut'] },
  'hero_pairs.webp': { shelf: 'pairs', who: ['ella', 'luis'], styles: ['beach', 'friends', 'comic'] },
}

async function drawHero(name: string, path: string): Promise<void> {
  const { shelf, who, styles } = heroes[name]!
  // Three parts side by side give 720 by 406, which is about 1.77 and fits the aspect ratio of
  // 1.78 that the catalogue states for heroes.
  const part = { width: 240, height: 406 }
  const layers = []
  for (const [index, style] of styles.entries()) {
    // The banner's people replace those of the template, but promptOf still words the request by
    // the template's own. So both need the same number of people: a pair for the shelf of pairs,
    // one person elsewhere. Shelf and style must be existing keys, which the types don't check.
    const portrait = await portraitOf(shelves[shelf]!.templates[style]!, who)
    const { data, width, height } = await changedBy(portrait, (image) => image.resize(part))
    layers.push({ input: data, raw: { width, height, channels: 3 as const }, left: index * part.width, top: 0 })
  }
  // The base is black and is covered completely, as the layers start at 0, 240 and 480. Its buffer
  // needs three bytes a pixel, like the layers.
  const [width, height] = [part.width * styles.length, part.height]
  await save(await stacked({ width, height, data: Buffer.alloc(width * height * 3) }, layers), path, quality)
}

/**
 * Each metadata name is a field of the cards in catalogue, and each value must equal what is
 * written there: face1 or face2 from the number of people, and photo, costume or art from the
 * template's style. A new style needs a chip here to be found by it.
 */
const filters = [
  {
    metadata: 'imageType',
    chips: [
      { value: 'face1', title: texts('Just me|Nur ich|Juste moi|Solo yo|Solo io|Só eu') },
      { value: 'face2', title: texts('Two of us|Zu zweit|À deux|Los dos|Noi due|Nós dois') },
    ],
  },
  {
    metadata: 'facestyle',
    chips: [
      { value: 'photo', title: texts('Photos|Fotos|Photos|Fotos|Foto|Fotos') },
      { value: 'costume', title: texts('Costumes|Kostüme|Costumes|Disfraces|Costumi|Fantasias') },
      { value: 'art', title: texts('Art|Kunst|Art|Arte|Arte|Arte') },
    ],
  },
]

/**
 * Takes bare names and adds the rest: the film "faceswapLandscape" becomes
 * assets/home/videos/faceswapLandscape.mp4, and the page gets its leading slash.
 */
const banner = (title: string, subtitle: string, page: string, film: string): Section => ({
  title,
  subtitle,
  cards: { [`assets/home/videos/${film}.mp4`]: { aspectRatio: 1.78, route: { path: `/${page}` } } },
})

function catalogue() {
  // Shelf names become section keys, and the heroes below pass the same names as their category,
  // so a renamed shelf has to be renamed in heroes too.
  const thumbnails = Object.fromEntries(
    Object.entries(shelves).map(([shelf, { title, subtitle, templates }]): [string, Section] => [
      shelf,
      {
        ...{ title, subtitle },
        cards: Object.fromEntries(
          Object.entries(templates).map(([key, template]) => [
            `${shelf}_${key}.webp`,
            {
              ...{
                aspectRatio: 0.75,
                name: texts(template.name),
                feature: 'avatar',
                imageType: `face${template.who.length}`,
                facestyle: template.style,
                outputRatio: '3:4',
                estimatedSec: 15,
              },
              steps: pictureStep(promptOf(template), template.who.length),
            },
          ]),
        ),
      },
    ]),
  )
  // The numbered keys of the banners are listed in ascending order by JavaScript, wherever they
  // stand in the literal.
  return {
    updatedAt,
    lists: {
      thumbnails: { root, sections: sectionsOf(thumbnails) },
      home: {
        root,
        sections: sectionsOf({
          hero: {
            title: 'Avatars|Avatare|Avatars|Avatares|Avatar|Avatares',
            cards: Object.fromEntries(
              Object.entries(heroes).map(([name, { shelf: category }]) => [
                name,
                { aspectRatio: 1.78, route: { path: '/page_init_avatars', params: { category } } },
              ]),
            ),
          },
        }),
      },
      banners: {
        root,
        sections: sectionsOf({
          1: banner(
            'Little figures|Kleine Figuren|Petites figurines|Figuritas|Piccole statuine|Miniaturas',
            'You, small enough for a shelf|Du, klein genug fürs Regal|Vous, assez petit pour une étagère|Tú, en tamaño de estantería|Tu, a misura di mensola|Você, do tamanho da estante',
            'page_init_little_figures',
            'littleFiguresLandscape',
          ),
          3: banner(
            'Face swap|Gesichtstausch|Échange de visages|Cambio de rostro|Scambio di volti|Troca de rostos',
            'Into any picture|In jedes Bild|Dans n’importe quelle image|En cualquier imagen|In qualsiasi immagine|Em qualquer imagem',
            'page_faceswap',
            'faceswapLandscape',
          ),
          5: banner(
            'Your future child|Euer Kind|Votre futur enfant|Vuestro futuro hijo|Il vostro futuro figlio|O futuro filho',
            'Two faces, one smile|Zwei Gesichter, ein Lächeln|Deux visages, un sourire|Dos caras, una sonrisa|Due volti, un sorriso|Dois rostos, um sorriso',
            'page_init_child_maker',
            'futureChildLandscape',
          ),
          7: banner(
            'Age changer|Altersreise|Changer d’âge|Cambia de edad|Cambia età|Mude a idade',
            'Meet yourself at eighty|Triff dich mit achtzig|Rencontrez-vous à quatre-vingts ans|Conócete a los ochenta|Incontra te stesso a ottant’anni|Encontre-se aos oitenta',
            'page_init_age_changer',
            'ageChangerLandscape',
          ),
        }),
      },
    },
    filters,
  }
}

/**
 * Tiles come first, then heroes, then the catalogue. The catalogue is built from the shelves and
 * not from finished pictures, so it doesn't depend on the tasks before it.
 */
export const avatars: Task[] = [
  ...Object.entries(shelves).flatMap(([shelf, { templates }]) =>
    Object.entries(templates).map(
      ([key, template]): Task => ({
        path: `${root}${shelf}_${key}.webp`,
        // The portrait is brought to 384 by 512, the 0.75 that its card states as aspect ratio.
        make: async (path) =>
          save(
            await changedBy(await portraitOf(template), (image) => image.resize(size.width, size.height)),
            path,
            quality,
          ),
      }),
    ),
  ),
  ...Object.keys(heroes).map((name): Task => ({ path: `${root}${name}`, make: (path) => drawHero(name, path) })),
  { path: 'assets/rfw/avatars.content.json', make: async (path) => writeJson(path, catalogue()) },
]
