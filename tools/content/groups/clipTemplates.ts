/*
 * Makes the tasks for the clip templates' catalogue: for each card a short sample video and a
 * still beside it, then one config.json that lists them. Everything starts from the shelves table,
 * where a card's key picks the template, names the files and becomes the flow id. When a clip task
 * runs, a model's dance is first turned into frames and masks, then the template draws over them
 * at the larger size, and each picture is halved as it goes into the video. The config is worked
 * out from the same table, so it needs none of the clips to exist.
 */
import { setContentFolder } from '@server/generator/contentFolder'
import { resized, toMask, toPixels } from '@server/generator/pixels/picture'
import type { FilmedFrame } from '@server/generator/templates/reel'
import { shotsOf } from '@server/generator/templates/shot'
import type { Template } from '@server/generator/templates/template'
import { type ClipTemplate, clipTemplates } from '@server/generator/templates/templates'
import { boxIn, type FilmedPeople } from '@server/generator/video/filmedPeople'
import { sectionsOf, texts, updatedAt, writeJson } from '../catalogue'
import { type Dance, danceOf } from '../dancers'
import { film } from '../film'
import { plateFrom } from '../grounds'
import type { Model } from '../people'
import { save } from '../plate'
import type { Task } from '../task'

/**
 * Joined directly with file names, so the slash at the end has to stay.
 */
const folder = 'packages/gui_editor_video/assets/ai_video_editing/'
/** A tile, and the size in which it is drawn: lines and edges need finer pixels. */
const [tile, drawn] = [
  { width: 240, height: 198 },
  { width: 480, height: 396 },
]
/**
 * Length in seconds and frames in each second. Their product must be a whole number, because it
 * becomes the number of frames.
 */
const [seconds, rate] = [3, 12]
/**
 * 3 × 12 = 36 frames. It sizes both the list of frames and the shared mask buffer, and it divides
 * the dance into equal steps.
 */
const count = seconds * rate

/**
 * One sample and its entry in the catalogue. A prompt that contains USER_INPUT1 needs words as
 * well, because the catalogue offers a text field only where words are given. The compiler does
 * not check that the two go together.
 */
interface Card {
  name: string
  /** Says the same to a generation service that has no such templates. */
  prompt: string
  /**
   * The model whose dance is filmed. It matters only for the sample and does not reach the
   * catalogue.
   */
  who: Model
  /** What somebody may write, with the words that stand there otherwise. */
  words?: string
}

/**
 * Fourteen languages parted by bars, in the same order as the names and titles here. English has
 * to come first, because own() puts its mark right after the first entry. An equal text, as in the
 * two Chinese entries at the end, is still written out to keep its position.
 */
const yourWord =
  'Your word|Dein Wort|Votre mot|Tu palabra|La tua parola|Sua palavra|كلمتك|आपका शब्द|好きな言葉|원하는 단어|Ваше слово|Sözünüz|你的文字|你的文字'
const yourName =
  'Your name|Dein Name|Votre nom|Tu nombre|Il tuo nome|Seu nome|اسمك|आपका नाम|名前|이름|Ваше имя|Adınız|你的名字|你的名字'

/**
 * The keys inside cards have to be ids of templates, but Partial lets a shelf hold just some of
 * them: a template that stands on no shelf compiles and simply gets no sample. An id belongs on
 * one shelf only, since the shelf is no part of the file's path and a second card would write to
 * the same file.
 */
const shelves: Record<string, { title: string; cards: Partial<Record<ClipTemplate, Card>> }> = {
  lines: {
    title:
      'Drawn around you|Um dich gezeichnet|Dessiné autour de vous|Dibujado a tu alrededor|Disegnato intorno a te|Desenhado ao seu redor|مرسوم حولك|आपके चारों ओर|あなたのまわりに|내 주위에 그리기|Нарисовано вокруг вас|Çevrenize çizilmiş|围绕你绘制|圍繞你繪製',
    cards: {
      neon: {
        prompt: 'Let night fall and draw a neon line around the people',
        name: 'Neon line|Neonlinie|Ligne néon|Línea de neón|Linea al neon|Linha neon|خط نيون|नियॉन रेखा|ネオンライン|네온 라인|Неоновая линия|Neon çizgi|霓虹线条|霓虹線條',
        who: 'marco',
      },
      echoLines: {
        prompt: 'Let coloured outlines follow each move of the people',
        name: 'Echo|Echo|Écho|Eco|Eco|Eco|صدى|गूँज|エコー|메아리|Эхо|Yankı|回声|回聲',
        who: 'luis',
      },
      electric: {
        prompt: 'Let lightning crawl over the people at night',
        name: 'Lightning|Blitze|Éclairs|Relámpagos|Fulmini|Relâmpagos|برق|बिजली|稲妻|번개|Молнии|Şimşek|闪电|閃電',
        who: 'zoe',
      },
      chalk: {
        prompt: 'Scribble around the people with white chalk, with a crown and stars',
        name: 'Chalk|Kreide|Craie|Tiza|Gesso|Giz|طباشير|चॉक|チョーク|분필|Мел|Tebeşir|粉笔|粉筆',
        who: 'leyla',
      },
      seventies: {
        prompt: 'Let stripes in the colours of the seventies flow out of the people',
        name: 'Seventies|Siebziger|Années 70|Años setenta|Anni Settanta|Anos 70|السبعينيات|सत्तर का दशक|70年代|70년대|Семидесятые|Yetmişler|七十年代|七十年代',
        who: 'ella',
      },
    },
  },
  copies: {
    title:
      'More of you|Mehr von dir|Vous en plusieurs|Más de ti|Più di te|Mais de você|المزيد منك|आप ही आप|あなたがいっぱい|여러 명의 나|Вас много|Sizden daha çok|更多的你|更多的你',
    cards: {
      crew: {
        prompt: 'Let four copies of the people step out and dance along',
        name: 'Your own crew|Eigene Crew|Votre équipe|Tu grupo|La tua crew|Sua turma|فريقك|अपनी टोली|自分だけのクルー|나만의 크루|Своя команда|Kendi ekibiniz|自己的舞团|自己的舞團',
        who: 'finn',
      },
      fan: {
        prompt: 'Let flat copies of the people in all colours fan out behind them',
        name: 'Rainbow|Regenbogen|Arc-en-ciel|Arcoíris|Arcobaleno|Arco-íris|قوس قزح|इंद्रधनुष|レインボー|무지개|Радуга|Gökkuşağı|彩虹|彩虹',
        who: 'anjali',
      },
      stickers: {
        prompt: 'Keep some poses of the people as paper stickers beside them',
        name: 'Stickers|Sticker|Stickers|Stickers|Adesivi|Figurinhas|ملصقات|स्टिकर|ステッカー|스티커|Стикеры|Çıkartmalar|贴纸|貼圖',
        who: 'nora',
      },
      flower: {
        prompt: 'Turn eight copies of the people as a flower',
        name: 'Flower|Blume|Fleur|Flor|Fiore|Flor|زهرة|फूल|フラワー|꽃|Цветок|Çiçek|花朵|花朵',
        who: 'leyla',
      },
      giant: {
        prompt: 'Put a giant twin in two colours of print behind the person',
        name: 'Giant|Riese|Géant|Gigante|Gigante|Gigante|عملاق|विशाल|巨人|거인|Великан|Dev|巨人|巨人',
        who: 'samira',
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
        who: 'ella',
        words: yourWord,
      },
      introduction: {
        prompt: 'Stop the film and introduce the people on a yellow print as "USER_INPUT1"',
        name: 'Introduction|Auftritt|Présentation|Presentación|Presentazione|Apresentação|تقديم|परिचय|登場|등장|Знакомство|Tanıtım|出场|出場',
        who: 'luis',
        words: yourName,
      },
      orbit: {
        prompt: 'Let the words "USER_INPUT1" circle the people',
        name: 'Ring of words|Wortring|Anneau de mots|Anillo de palabras|Anello di parole|Anel de palavras|حلقة كلمات|शब्दों का घेरा|言葉の輪|글자 고리|Кольцо слов|Söz halkası|文字环|文字環',
        who: 'leyla',
        words: yourWord,
      },
      rows: {
        prompt: 'Let rows of the word "USER_INPUT1" run past behind the people',
        name: 'Poster|Plakat|Affiche|Póster|Poster|Pôster|ملصق جداري|पोस्टर|ポスター|포스터|Плакат|Poster|海报|海報',
        who: 'finn',
        words: yourWord,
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
        who: 'luis',
      },
      watercolour: {
        prompt: 'Turn the place into a watercolour, and leave the people as they are',
        name: 'Watercolor|Aquarell|Aquarelle|Acuarela|Acquerello|Aquarela|ألوان مائية|जलरंग|水彩|수채화|Акварель|Sulu boya|水彩|水彩',
        who: 'anjali',
      },
      pixels: {
        prompt: 'Turn the place into an old video game, and leave the people as they are',
        name: 'Video game|Videospiel|Jeu vidéo|Videojuego|Videogioco|Videogame|لعبة فيديو|वीडियो गेम|ゲーム|비디오 게임|Видеоигра|Video oyunu|电子游戏|電子遊戲',
        who: 'marco',
      },
      paper: {
        prompt: 'Turn the people into paper figures before layers of cut paper',
        name: 'Paper cut|Scherenschnitt|Papier découpé|Papel recortado|Carta ritagliata|Papel recortado|ورق مقصوص|काग़ज़ की कटाई|切り絵|종이 오리기|Из бумаги|Kâğıt kesme|剪纸|剪紙',
        who: 'nora',
      },
      sketchbook: {
        prompt: 'Draw everything with a pencil, with colour only on the people',
        name: 'Sketchbook|Skizzenbuch|Carnet de croquis|Cuaderno de dibujo|Album da disegno|Caderno de desenho|دفتر رسم|स्केचबुक|スケッチブック|스케치북|Альбом|Eskiz defteri|速写本|速寫本',
        who: 'zoe',
      },
      underwater: {
        prompt: 'Put the place under water',
        name: 'Under water|Unter Wasser|Sous l’eau|Bajo el agua|Sott’acqua|Debaixo d’água|تحت الماء|पानी के नीचे|水の中|물속|Под водой|Su altında|水下|水下',
        who: 'samira',
      },
      snow: {
        prompt: 'Turn the place into winter, with falling snow',
        name: 'First snow|Erster Schnee|Première neige|Primera nieve|Prima neve|Primeira neve|أول ثلج|पहली बर्फ़|初雪|첫눈|Первый снег|İlk kar|初雪|初雪',
        who: 'leyla',
      },
      redSun: {
        prompt: 'Put the people on paper before a rising red sun',
        name: 'Red sun|Rote Sonne|Soleil rouge|Sol rojo|Sole rosso|Sol vermelho|شمس حمراء|लाल सूरज|赤い太陽|붉은 태양|Красное солнце|Kızıl güneş|红日|紅日',
        who: 'zoe',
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
        who: 'finn',
      },
      spotlight: {
        prompt: 'Let night fall and follow the people with a spotlight',
        name: 'Spotlight|Scheinwerfer|Projecteur|Foco|Riflettore|Holofote|ضوء المسرح|स्पॉटलाइट|スポットライト|스포트라이트|Прожектор|Sahne ışığı|聚光灯|聚光燈',
        who: 'anjali',
      },
      oldFilm: {
        prompt: 'Turn the place into an old film, and leave the people in colour',
        name: 'Old film|Alter Film|Vieux film|Película antigua|Vecchio film|Filme antigo|فيلم قديم|पुरानी फ़िल्म|古い映画|옛날 영화|Старое кино|Eski film|老电影|老電影',
        who: 'marco',
      },
      colourOnly: {
        prompt: 'Make everything grey but the people',
        name: 'Only you in color|Nur du in Farbe|Seulement vous en couleur|Solo tú en color|Solo tu a colori|Só você em cores|أنت فقط بالألوان|सिर्फ़ आप रंगीन|あなただけカラー|나만 컬러|Только вы в цвете|Yalnız siz renkli|只有你有色彩|只有你有色彩',
        who: 'ella',
      },
      manga: {
        prompt: 'Turn the video into a manga with speed lines around the people',
        name: 'Manga|Manga|Manga|Manga|Manga|Mangá|مانغا|मांगा|マンガ|망가|Манга|Manga|日式漫画|日式漫畫',
        who: 'nora',
      },
      scratch: {
        prompt: 'Pull the video back and forth like a record',
        name: 'Scratch|Scratch|Scratch|Scratch|Scratch|Scratch|سكراتش|स्क्रैच|スクラッチ|스크래치|Скретч|Scratch|搓碟|刷碟',
        who: 'luis',
      },
      popOut: {
        prompt: 'Let the people step out of a picture in a white frame',
        name: 'Out of the frame|Aus dem Rahmen|Hors du cadre|Fuera del marco|Fuori dalla cornice|Fora da moldura|خارج الإطار|फ़्रेम से बाहर|フレームから|액자 밖으로|Из рамки|Çerçeveden dışarı|走出画框|走出畫框',
        who: 'leyla',
      },
    },
  },
}

/** The words of this list stand for themselves, whatever the same English word means elsewhere. */
const own = (text: string) => texts(text.replace('|', ' (clip)|'))

/**
 * Flattens the shelves into pairs of id and card, in the order of the table. The cast is needed
 * because Object.entries gives its keys back as plain strings.
 */
const cards = Object.values(shelves).flatMap((shelf) => Object.entries(shelf.cards) as [ClipTemplate, Card][])

/** Somebody's dance, as a clip that the templates can work on. */
function filmed({ frame }: Dance): { people: FilmedPeople; frames: FilmedFrame[] } {
  // These have to be the measures the dance was asked for, since the masks are laid out by them.
  const { width, height } = drawn
  // One buffer for the whole clip with a byte for each pixel: 480 × 396 = 190080 for a frame,
  // 6842880 for all 36.
  const masks = new Uint8Array(width * height * count)
  // Fills the mask buffer on the way, besides building the list.
  const frames = Array.from({ length: count }, (_, index): FilmedFrame => {
    // The dance takes a share of its whole length, not seconds. Frame 18 asks for 18 / 36 = 0.5,
    // and the last one for 35 / 36, so share 1 is never asked for.
    const shown = frame(index / count)
    // The people are told from the background by the alpha channel alone, so the dance has to
    // deliver one.
    const mask = toMask(shown.alpha!)
    // Frame n starts at n × 190080, so frame 2 begins at 380160. A mask of another size would land
    // at the wrong offset or run past the end, which throws a RangeError.
    masks.set(mask, index * mask.length)
    // The alpha is left out once the mask is taken, so the outline of the people travels only in
    // the mask. Frame 18 stands at 18 / 12 = 1.5 seconds.
    return { index, seconds: index / rate, pixels: toPixels({ ...shown, alpha: undefined }), mask }
  })
  // Entry n here, box n and the nth stretch of the mask buffer all belong to frame n. Whoever
  // drops or reorders frames has to do it in all of them.
  const times = Float64Array.from(frames, (frame) => frame.seconds)
  // Each box is measured on the mask of its own frame, which holds the same bytes as its stretch
  // of the shared buffer.
  return {
    people: { width, height, masks, seconds: times, boxes: frames.map(({ mask }) => boxIn(mask, width)) },
    frames,
  }
}

/**
 * Only describes the work: nothing is filmed before a task's make is called.
 */
const clips = cards.map(
  ([id, card]): Task => ({
    path: `${folder}${id}.mp4`,
    // The still comes out of the filming, so it can be saved only after the video is through.
    make: async (path) => {
      // This setting lives in the imported module, not in the task. Each clip sets it before it
      // touches its template, so it does not matter which task runs first.
      setContentFolder('public')
      // The wider type lets place and words be read from whichever template it is, also from one
      // that has neither.
      const template: Template = clipTemplates[id]
      // Asked for in the drawing size, the same that filmed() reckons with.
      const dance = await danceOf(card.who, drawn)
      // All 36 frames are ready before the first picture is drawn, so the whole clip is at hand
      // for each of them.
      const { people, frames } = filmed(dance)
      // Stays undefined for a template without a place function, and is passed on like that.
      const behindThem = template.place?.(dance.place)
      // The words drawn in the sample are the template's own, or none. Those on the card go only
      // into the catalogue, so changing a card's words leaves its video as it was.
      const shots = shotsOf({ ...drawn, people, words: template.words ?? '', place: behindThem })
      // The video goes to the path, and what comes back is kept for the still. The callback is
      // given a share of the length, not a time.
      const still = await film(path, { seconds, fps: rate, quality: 0.18, poster: 0.6 }, async (share) => {
        // Turns the share into seconds: 0.5 × 3 = 1.5, which is the time of frame 18. The shot and
        // the drawing must get the same moment, or the effect would slip against the people.
        const picture = await template.draw(shots(frames, share * seconds), share * seconds)
        // Made smaller only after the template has drawn. Both sides are halved, 480 to 240 and
        // 396 to 198, so nothing is stretched.
        return plateFrom(await resized(picture, tile.width, tile.height))
      })
      // The still lies beside its video under the same name: neon.mp4 gets neon.webp. Without the
      // replacement it would be written over the video.
      await save(still, path.replace(/\.mp4$/, '.webp'), 62)
    },
  }),
)

/**
 * Keeps the shelves and their order, and builds each key as the clip tasks build their file names;
 * the two have to change together. The size given is that of the tile, 240 / 198, or about 1.21.
 * Where a card has no words, the spread adds nothing and textInput is missing altogether, rather
 * than empty.
 */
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

/**
 * The config goes into the same folder as the clips, so no template may be called config.json.
 */
export const clipLooks: Task[] = [
  ...clips,
  { path: `${folder}config.json`, make: async (path) => writeJson(path, catalogue()) },
]
