import { calm } from '@server/generator/characters/face'
import { portraitCamera } from '@server/generator/characters/portrait'
import { setContentFolder } from '@server/generator/contentFolder'
import { resized, toPixels } from '@server/generator/pixels/picture'
import type { FilmedFrame } from '@server/generator/templates/reel'
import { shotsOf } from '@server/generator/templates/shot'
import type { Template } from '@server/generator/templates/template'
import { type ClipTemplate, clipTemplates } from '@server/generator/templates/templates'
import { boxIn, type FilmedPeople } from '@server/generator/video/filmedPeople'
import type { Pixels } from '@/platform/codec'
import { as, type Name } from '../cast'
import { sectionsOf, texts, updatedAt, writeJson } from '../catalogue'
import { film } from '../film'
import { pictureFrom, plateFrom } from '../grounds'
import { type Plate, save } from '../plate'
import { behind, group, type Setting, shot } from '../scene'
import type { Task } from '../task'

const folder = 'packages/gui_editor_video/assets/ai_video_editing/'
/** A tile, and the size in which it is drawn: lines and edges need finer pixels. */
const [tile, drawn] = [
  { width: 240, height: 198 },
  { width: 480, height: 396 },
]
const [seconds, rate] = [3, 12]

interface Card {
  name: string
  /** Says the same to a generation service that has no such templates. */
  prompt: string
  who: Name
  view: Setting['view']
  /** What somebody may write, with the words that stand there otherwise. */
  words?: string
}

const [street, meadow, hills, sea, evening]: Setting['view'][] = [
  { place: 'city', time: 'day', seed: 9 },
  { place: 'meadow', time: 'day', seed: 8 },
  { place: 'hills', time: 'day', seed: 14 },
  { place: 'sea', time: 'day', seed: 11 },
  { place: 'city', time: 'dusk', seed: 4 },
]

const yourWord =
  'Your word|Dein Wort|Votre mot|Tu palabra|La tua parola|Sua palavra|كلمتك|आपका शब्द|好きな言葉|원하는 단어|Ваше слово|Sözünüz|你的文字|你的文字'
const yourName =
  'Your name|Dein Name|Votre nom|Tu nombre|Il tuo nome|Seu nome|اسمك|आपका नाम|名前|이름|Ваше имя|Adınız|你的名字|你的名字'

const shelves: Record<string, { title: string; cards: Partial<Record<ClipTemplate, Card>> }> = {
  lines: {
    title:
      'Drawn around you|Um dich gezeichnet|Dessiné autour de vous|Dibujado a tu alrededor|Disegnato intorno a te|Desenhado ao seu redor|مرسوم حولك|आपके चारों ओर|あなたのまわりに|당신 주위에 그리기|Нарисовано вокруг вас|Çevrene çizilmiş|围绕你绘制|圍繞你繪製',
    cards: {
      neon: {
        prompt: 'Let night fall and draw a neon line around the people',
        name: 'Neon line|Neonlinie|Ligne néon|Línea de neón|Linea al neon|Linha neon|خط نيون|नियॉन रेखा|ネオンライン|네온 라인|Неоновая линия|Neon çizgi|霓虹线条|霓虹線條',
        ...{ who: 'maya', view: evening },
      },
      echoLines: {
        prompt: 'Let coloured outlines follow each move of the people',
        name: 'Echo|Echo|Écho|Eco|Eco|Eco|صدى|गूँज|エコー|메아리|Эхо|Yankı|回声|回聲',
        ...{ who: 'kofi', view: evening },
      },
      electric: {
        prompt: 'Let lightning crawl over the people at night',
        name: 'Lightning|Blitze|Éclairs|Relámpagos|Fulmini|Relâmpagos|برق|बिजली|稲妻|번개|Молнии|Şimşek|闪电|閃電',
        ...{ who: 'sam', view: evening },
      },
      chalk: {
        prompt: 'Scribble around the people with white chalk, with a crown and stars',
        name: 'Chalk|Kreide|Craie|Tiza|Gesso|Giz|طباشير|चॉक|チョーク|분필|Мел|Tebeşir|粉笔|粉筆',
        ...{ who: 'yuki', view: street },
      },
      seventies: {
        prompt: 'Let stripes in the colours of the seventies flow out of the people',
        name: 'Seventies|Siebziger|Années 70|Años setenta|Anni Settanta|Anos 70|السبعينيات|सत्तर का दशक|70年代|70년대|Семидесятые|Yetmişler|七十年代|七十年代',
        ...{ who: 'ada', view: hills },
      },
    },
  },
  copies: {
    title:
      'More of you|Mehr von dir|Vous en plusieurs|Más de ti|Più di te|Mais de você|المزيد منك|आप ही आप|あなたがいっぱい|여러 명의 나|Вас много|Senden daha çok|更多的你|更多的你',
    cards: {
      crew: {
        prompt: 'Let four copies of the people step out and dance along',
        name: 'Own crew|Eigene Crew|Votre équipe|Tu grupo|La tua crew|Sua turma|فريقك|अपनी टोली|自分だけのクルー|나만의 크루|Своя команда|Kendi ekibin|自己的舞团|自己的舞團',
        ...{ who: 'dario', view: street },
      },
      fan: {
        prompt: 'Let flat copies of the people in all colours fan out behind them',
        name: 'Rainbow|Regenbogen|Arc-en-ciel|Arcoíris|Arcobaleno|Arco-íris|قوس قزح|इंद्रधनुष|レインボー|무지개|Радуга|Gökkuşağı|彩虹|彩虹',
        ...{ who: 'lena', view: evening },
      },
      stickers: {
        prompt: 'Keep some poses of the people as paper stickers beside them',
        name: 'Stickers|Sticker|Autocollants|Pegatinas|Adesivi|Adesivos|ملصقات|स्टिकर|ステッカー|스티커|Наклейки|Çıkartmalar|贴纸|貼紙',
        ...{ who: 'mei', view: meadow },
      },
      flower: {
        prompt: 'Turn eight copies of the people as a flower',
        name: 'Flower|Blume|Fleur|Flor|Fiore|Flor|زهرة|फूल|フラワー|꽃|Цветок|Çiçek|花朵|花朵',
        ...{ who: 'nia', view: meadow },
      },
      giant: {
        prompt: 'Put a giant twin in two colours of print behind the person',
        name: 'Giant|Riese|Géant|Gigante|Gigante|Gigante|عملاق|विशाल|巨人|거인|Великан|Dev|巨人|巨人',
        ...{ who: 'tom', view: street },
      },
    },
  },
  words: {
    title:
      'With words|Mit Worten|Avec des mots|Con palabras|Con parole|Com palavras|بالكلمات|शब्दों के साथ|言葉をそえて|글자와 함께|Со словами|Sözlerle|配上文字|配上文字',
    cards: {
      bigWord: {
        prompt: 'Put the word "USER_INPUT1" in huge letters behind the people',
        name: 'Big word|Großes Wort|Grand mot|Palabra grande|Parola grande|Palavra grande|كلمة كبيرة|बड़ा शब्द|大きな文字|큰 글자|Большое слово|Büyük söz|大字|大字',
        ...{ who: 'ines', view: sea, words: yourWord },
      },
      introduction: {
        prompt: 'Stop the film and introduce the people on a yellow print as "USER_INPUT1"',
        name: 'Introduction|Auftritt|Présentation|Presentación|Presentazione|Apresentação|تقديم|परिचय|登場|등장|Знакомство|Tanıtım|出场|出場',
        ...{ who: 'kofi', view: street, words: yourName },
      },
      orbit: {
        prompt: 'Let the words "USER_INPUT1" circle the people',
        name: 'Ring of words|Wortring|Anneau de mots|Anillo de palabras|Anello di parole|Anel de palavras|حلقة كلمات|शब्दों का घेरा|言葉の輪|글자 고리|Кольцо слов|Söz halkası|文字环|文字環',
        ...{ who: 'priya', view: hills, words: yourWord },
      },
      rows: {
        prompt: 'Let rows of the word "USER_INPUT1" run past behind the people',
        name: 'Poster|Plakat|Affiche|Póster|Poster|Pôster|ملصق جداري|पोस्टर|ポスター|포스터|Плакат|Poster|海报|海報',
        ...{ who: 'viktor', view: street, words: yourWord },
      },
    },
  },
  places: {
    title:
      'Another world|Andere Welten|Un autre monde|Otro mundo|Un altro mondo|Outro mundo|عالم آخر|दूसरी दुनिया|別世界|다른 세상|Другой мир|Başka bir dünya|另一个世界|另一個世界',
    cards: {
      comic: {
        prompt: 'Turn the place into a comic, and leave the people as they are',
        name: 'Comic|Comic|Bande dessinée|Cómic|Fumetto|Quadrinhos|قصة مصورة|कॉमिक|コミック|만화|Комикс|Çizgi roman|漫画|漫畫',
        ...{ who: 'sam', view: hills },
      },
      watercolour: {
        prompt: 'Turn the place into a watercolour, and leave the people as they are',
        name: 'Watercolor|Aquarell|Aquarelle|Acuarela|Acquerello|Aquarela|ألوان مائية|जलरंग|水彩|수채화|Акварель|Sulu boya|水彩|水彩',
        ...{ who: 'ines', view: hills },
      },
      pixels: {
        prompt: 'Turn the place into an old video game, and leave the people as they are',
        name: 'Video game|Videospiel|Jeu vidéo|Videojuego|Videogioco|Videogame|لعبة فيديو|वीडियो गेम|ゲーム|비디오 게임|Видеоигра|Video oyunu|电子游戏|電子遊戲',
        ...{ who: 'leo', view: hills },
      },
      paper: {
        prompt: 'Turn the people into paper figures before layers of cut paper',
        name: 'Paper cut|Scherenschnitt|Papier découpé|Papel recortado|Carta ritagliata|Papel recortado|ورق مقصوص|काग़ज़ की कटाई|切り絵|종이 오리기|Из бумаги|Kâğıt kesme|剪纸|剪紙',
        ...{ who: 'yuki', view: sea },
      },
      sketchbook: {
        prompt: 'Draw everything with a pencil, with colour only on the people',
        name: 'Sketchbook|Skizzenbuch|Carnet de croquis|Cuaderno de dibujo|Album da disegno|Caderno de desenho|دفتر رسم|स्केचबुक|スケッチブック|스케치북|Альбом|Eskiz defteri|速写本|速寫本',
        ...{ who: 'emil', view: street },
      },
      underwater: {
        prompt: 'Put the place under water',
        name: 'Under water|Unter Wasser|Sous l’eau|Bajo el agua|Sott’acqua|Debaixo d’água|تحت الماء|पानी के नीचे|水の中|물속|Под водой|Su altında|水下|水下',
        ...{ who: 'zara', view: street },
      },
      snow: {
        prompt: 'Turn the place into winter, with falling snow',
        name: 'First snow|Erster Schnee|Première neige|Primera nieve|Prima neve|Primeira neve|أول ثلج|पहली बर्फ़|初雪|첫눈|Первый снег|İlk kar|初雪|初雪',
        ...{ who: 'viktor', view: meadow },
      },
      redSun: {
        prompt: 'Put the people on paper before a rising red sun',
        name: 'Red sun|Rote Sonne|Soleil rouge|Sol rojo|Sole rosso|Sol vermelho|شمس حمراء|लाल सूरज|赤い太陽|붉은 태양|Красное солнце|Kızıl güneş|红日|紅日',
        ...{ who: 'mei', view: sea },
      },
    },
  },
  cinema: {
    title:
      'Like in a film|Wie im Film|Comme au cinéma|Como en una película|Come in un film|Como num filme|كما في الأفلام|जैसे फ़िल्म में|映画のように|영화처럼|Как в кино|Filmdeki gibi|像电影一样|像電影一樣',
    cards: {
      frozen: {
        prompt: 'Let the world stop in the middle of the rain, while the people go on',
        name: 'Time stops|Zeit steht still|Le temps s’arrête|El tiempo se para|Il tempo si ferma|O tempo para|يتوقف الزمن|थमा समय|時間停止|멈춘 시간|Время замерло|Zaman durur|时间静止|時間靜止',
        ...{ who: 'omar', view: street },
      },
      spotlight: {
        prompt: 'Let night fall and follow the people with a spotlight',
        name: 'Spotlight|Scheinwerfer|Projecteur|Foco|Riflettore|Holofote|ضوء المسرح|स्पॉटलाइट|スポットライト|스포트라이트|Прожектор|Sahne ışığı|聚光灯|聚光燈',
        ...{ who: 'ada', view: street },
      },
      oldFilm: {
        prompt: 'Turn the place into an old film, and leave the people in colour',
        name: 'Old film|Alter Film|Vieux film|Película antigua|Vecchio film|Filme antigo|فيلم قديم|पुरानी फ़िल्म|古い映画|옛날 영화|Старое кино|Eski film|老电影|老電影',
        ...{ who: 'rosa', view: street },
      },
      colourOnly: {
        prompt: 'Make everything grey but the people',
        name: 'Only you in color|Nur du in Farbe|Vous seul en couleur|Solo tú en color|Solo tu a colori|Só você em cores|أنت فقط بالألوان|सिर्फ़ आप रंगीन|あなただけカラー|나만 컬러|Только вы в цвете|Yalnız sen renkli|只有你有色彩|只有你有色彩',
        ...{ who: 'maya', view: meadow },
      },
      manga: {
        prompt: 'Turn the video into a manga with speed lines around the people',
        name: 'Manga|Manga|Manga|Manga|Manga|Mangá|مانغا|मांगा|マンガ|망가|Манга|Manga|日式漫画|日式漫畫',
        ...{ who: 'dario', view: street },
      },
      scratch: {
        prompt: 'Pull the video back and forth like a record',
        name: 'Scratch|Scratch|Scratch|Scratch|Scratch|Scratch|سكراتش|स्क्रैच|スクラッチ|스크래치|Скретч|Scratch|搓碟|刷碟',
        ...{ who: 'sam', view: evening },
      },
      popOut: {
        prompt: 'Let the people step out of a picture in a white frame',
        name: 'Out of the frame|Aus dem Rahmen|Hors du cadre|Fuera del marco|Fuori dalla cornice|Fora da moldura|خارج الإطار|फ़्रेम से बाहर|フレームから|액자 밖으로|Из рамки|Çerçeveden dışarı|走出画框|走出畫框',
        ...{ who: 'lena', view: hills },
      },
    },
  },
}

/** The words of this list stand for themselves, whatever the same English word means elsewhere. */
const own = (text: string) => texts(text.replace('|', ' (clip)|'))

const cards = Object.values(shelves).flatMap((shelf) => Object.entries(shelf.cards) as [ClipTemplate, Card][])

/** Somebody who dances before a place, as a clip that the templates can work on. */
async function danced({ who, view }: Card): Promise<{ people: FilmedPeople; frames: FilmedFrame[]; place: Plate }> {
  const { width, height } = drawn
  const setting: Setting = {
    ...drawn,
    colours: ['#fff0dc', '#7a8aa0'],
    view,
    camera: portraitCamera(0.78, [0, 3.5, 0]),
  }
  const place = await behind(setting)
  const count = seconds * rate
  const masks = new Uint8Array(width * height * count)
  const frames: FilmedFrame[] = []
  for (let index = 0; index < count; index++) {
    const beat = (index / count) * 2 * Math.PI * 3
    const person = as(who, {
      mimic: { ...calm, smile: 0.75, blink: index % 17 === 9 ? 1 : 0 },
      turn: { yaw: Math.sin(beat / 3) * 22, pitch: Math.cos(beat * 2) * 3, roll: Math.sin(beat) * 9 },
    })
    const { data } = shot(
      await group([[person, [Math.sin(beat) * 3.2, Math.abs(Math.cos(beat)) * 1.6 - 1, 0]]], Math.sin(beat)),
      setting,
    )
    const pixels: Pixels = { width, height, data: new Uint8ClampedArray(width * height * 4) }
    const mask = new Uint8ClampedArray(width * height)
    for (let at = 0; at < mask.length; at++) {
      const share = data[at * 4 + 3]! / 255
      mask[at] = data[at * 4 + 3]!
      for (let channel = 0; channel < 3; channel++)
        pixels.data[at * 4 + channel] = data[at * 4 + channel]! * share + place.data[at * 3 + channel]! * (1 - share)
      pixels.data[at * 4 + 3] = 255
    }
    masks.set(mask, index * mask.length)
    frames.push({ index, seconds: index / rate, pixels, mask })
  }
  const times = Float64Array.from(frames, (frame) => frame.seconds)
  const boxes = frames.map(({ mask }) => boxIn(mask, width))
  return { people: { width, height, masks, seconds: times, boxes }, frames, place }
}

const clips = cards.map(
  ([id, card]): Task => ({
    path: `${folder}${id}.mp4`,
    make: async (path) => {
      setContentFolder('public')
      const template: Template = clipTemplates[id]
      const { people, frames, place } = await danced(card)
      const behindThem = template.place && toPixels(template.place(pictureFrom(place)))
      const shots = shotsOf({ ...drawn, people, words: template.words ?? '', place: behindThem })
      const still = await film(path, { seconds, fps: rate, quality: 0.13, poster: 0.6 }, async (share) => {
        const picture = await template.draw(shots(frames, share * seconds), share * seconds)
        return plateFrom(await resized(picture, tile.width, tile.height))
      })
      await save(still, path.replace(/\.mp4$/, '.webp'), 72)
    },
  }),
)

const catalogue = () => ({
  updatedAt,
  ...sectionsOf(
    Object.fromEntries(
      Object.entries(shelves).map(([shelf, { title, cards }]) => [
        shelf,
        {
          title,
          cards: Object.fromEntries(
            Object.entries(cards).map(([id, { name, prompt, words }]) => [
              `${id}.mp4`,
              {
                aspectRatio: tile.width / tile.height,
                name: own(name),
                prompt: { en: prompt },
                flowId: id,
                creditPerSec: 10,
                ...(words && { textInput: [own(words)] }),
              },
            ]),
          ),
        },
      ]),
    ),
  ),
})

export const clipLooks: Task[] = [
  ...clips,
  { path: `${folder}config.json`, make: async (path) => writeJson(path, catalogue()) },
]
