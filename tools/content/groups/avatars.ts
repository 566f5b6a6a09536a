import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { generate } from '@server/generator/generate'
import sharp from 'sharp'
import type { Name } from '../cast'
import { pictureStep, type Section, sectionsOf, texts, updatedAt, writeJson } from '../catalogue'
import { photographOf } from '../photograph'
import type { Task } from '../task'
import { promptOf, root, shelves, size, type Template } from './avatars/shelves'

/** All styles that the same one or two people show: the generator cuts them out only once. */
interface Family {
  who: readonly Name[]
  styles: { tile: string; shelf: string; template: Template }[]
}

const families = new Map<string, Family>()
for (const [shelf, { templates }] of Object.entries(shelves)) {
  for (const [key, template] of Object.entries(templates)) {
    const { who } = template
    const family = families.get(who.join()) ?? { who, styles: [] }
    family.styles.push({ tile: `${shelf}_${key}.webp`, shelf, template })
    families.set(who.join(), family)
  }
}

/** Banners of a shelf: the first three of its styles that these people show, side by side. */
const heroes: Record<string, { shelf: string; who: string }> = {
  'hero_painted.webp': { shelf: 'painted', who: 'maya' },
  'hero_places.webp': { shelf: 'places', who: 'omar' },
  'hero_legends.webp': { shelf: 'legends', who: 'priya' },
  'hero_pairs.webp': { shelf: 'pairs', who: 'lena,tom' },
}
const heroPart = { width: 240, height: 406 }

/** Tiles show what a person would get for such a photo; they promise nothing that the generator does not keep. */
async function drawFamily({ who, styles }: Family): Promise<void> {
  const folder = await mkdtemp(join(tmpdir(), 'avatar-tiles-'))
  const made: Record<string, { shelf: string; file: string }> = {}
  try {
    const inputs: Record<string, string> = {}
    for (const [index, name] of who.entries()) {
      const photo = join(folder, `${name}.png`)
      await photographOf(name, photo)
      inputs[index ? 'image2' : 'image'] = photo
    }
    for (const { tile, shelf, template } of styles) {
      const outputFolder = await mkdtemp(join(folder, 'made-'))
      const { file, standIn } = await generate({
        route: '/image/avatarize',
        parameters: { steps: pictureStep(promptOf(template), who.length) },
        inputs,
        outputFolder,
        extension: 'png',
        assetsFolder: 'public',
        signal: new AbortController().signal,
        onProgress: () => {},
      })
      if (standIn) throw new Error(`The generator does not understand all of "${template.prompt}"`)
      await sharp(file).resize(size.width, size.height).webp({ quality: 80, effort: 6 }).toFile(`public/${root}${tile}`)
      made[tile] = { shelf, file }
    }
    for (const [name, hero] of Object.entries(heroes)) {
      if (hero.who !== who.join()) continue
      const files = Object.values(made).flatMap(({ shelf, file }) => (shelf === hero.shelf ? [file] : []))
      const parts = files.slice(0, 3).map((file) => sharp(file).resize(heroPart).toBuffer())
      await sharp({ create: { width: heroPart.width * 3, height: heroPart.height, channels: 3, background: '#000' } })
        .composite((await Promise.all(parts)).map((input, index) => ({ input, left: index * heroPart.width, top: 0 })))
        .webp({ quality: 80, effort: 6 })
        .toFile(`public/${root}${name}`)
    }
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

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

const banner = (title: string, subtitle: string, page: string, film: string): Section => ({
  title,
  subtitle,
  cards: { [`assets/home/videos/${film}.mp4`]: { aspectRatio: 1.78, route: { path: `/${page}` } } },
})

function catalogue() {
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

export const avatars: Task[] = [
  // Long ones first, or one process would be left with them at the end.
  ...[...families.values()]
    .sort((one, other) => other.styles.length - one.styles.length)
    .map((family): Task => {
      const banners = Object.keys(heroes).filter((name) => heroes[name]!.who === family.who.join())
      const files = [...family.styles.map(({ tile }) => tile), ...banners]
      return { path: `${root}${files.join(' ')}`, make: () => drawFamily(family) }
    }),
  { path: 'assets/rfw/avatars.content.json', make: async (path) => writeJson(path, catalogue()) },
]
