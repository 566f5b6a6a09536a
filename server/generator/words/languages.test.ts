/*
 * Checks that wishes in many languages lead to the same plan, reading or text as English ones, and
 * that English prompts come through unchanged. Scenes are compared after `readWish` and
 * `planScene`, changes to a photo after `askedFor` and `readWish`, and ready-made ideas straight
 * from `inEnglish`. Where the expected side is an English prompt run through the same code, a test
 * proves agreement between languages, not that the English reading itself is right. The tests that
 * read JSON below `public` use relative paths, so they depend on the working directory.
 */
import { readFileSync } from 'node:fs'
import { planScene } from '@server/generator/scenes/scene'
import { inEnglish } from '@server/generator/words/languages'
import { askedFor } from '@server/generator/words/meaning/asked'
import { orders, parts, removing } from '@server/generator/words/vocabulary'
import { ageIn, readWish } from '@server/generator/words/wish'
import { describe, expect, it } from 'vitest'

/**
 * Compares what is planned rather than the translated words, as their order and small words may
 * differ between languages. Of the daylight only night or not is kept, and one missing word is
 * enough to make `understood` false.
 */
const sceneOf = (prompt: string) => {
  const wish = readWish(prompt)
  const { place, subjects, tones, daylight } = planScene(wish)
  return { place, subjects, tones, night: daylight.time === 'night', understood: !wish.missing().length }
}

describe('the same scene in every language', () => {
  // Each row holds the English prompt, a language code and the same wish in that language. The
  // code only appears in the test's name: the reader has to find the language by itself. In
  // "月の上の猫, as an oil painting" just the phrase with Japanese letters is searched for English
  // small words, so "an" behind the comma does not make the sentence English.
  it.each([
    ['a cat on the moon', 'de', 'eine Katze auf dem Mond'],
    ['a cat on the moon', 'es', 'un gato en la luna'],
    ['a cat on the moon', 'fr', 'un chat sur la lune'],
    ['a cat on the moon', 'it', 'un gatto sulla luna'],
    ['a cat on the moon', 'pt', 'um gato na lua'],
    ['a cat on the moon', 'tr', "Ay'da bir kedi"],
    ['a cat on the moon', 'ru', 'кошка на Луне'],
    ['a cat on the moon', 'ar', 'قطة على القمر'],
    ['a cat on the moon', 'hi', 'चाँद पर एक बिल्ली'],
    ['a cat on the moon', 'ja', '月の上の猫'],
    ['a cat on the moon', 'ko', '달 위의 고양이'],
    ['a cat on the moon', 'zh', '月球上的一只猫'],
    ['a red car in the city at night', 'de', 'ein rotes Auto in der Stadt bei Nacht'],
    ['a red car in the city at night', 'es', 'un coche rojo en la ciudad de noche'],
    ['a red car in the city at night', 'fr', 'une voiture rouge dans la ville, la nuit'],
    ['a red car in the city at night', 'it', 'una macchina rossa in città di notte'],
    ['a red car in the city at night', 'pt', 'um carro vermelho na cidade à noite'],
    ['a red car in the city at night', 'tr', 'gece şehirde kırmızı bir araba'],
    ['a red car in the city at night', 'ru', 'красная машина в городе ночью'],
    ['a red car in the city at night', 'ar', 'سيارة حمراء في المدينة ليلا'],
    ['a red car in the city at night', 'hi', 'रात को शहर में लाल कार'],
    ['a red car in the city at night', 'ja', '夜の街の赤い車'],
    ['a red car in the city at night', 'ko', '밤의 도시에 있는 빨간 자동차'],
    ['a red car in the city at night', 'zh', '夜晚城市里的紅色汽車'],
    ['a green dragon in the red canyon', 'ru', 'Зелёный дракон в красном каньоне'],
    ['a small house by a mountain lake, sunset', 'tr', 'gün batımında dağ gölünün yanında küçük bir ev'],
    ['a cat on the moon, as an oil painting', 'ja', '月の上の猫, as an oil painting'],
    ['a fox in the forest, noir, black-and-white', 'de', 'ein Fuchs im Wald, noir, black-and-white'],
  ])('%s (%s)', (english, _language, prompt) => {
    expect(sceneOf(prompt)).toEqual(sceneOf(english))
  })
})

describe('six everyday wishes', () => {
  // Gives one entry for each part of the request, so a translation that splits into more or fewer
  // parts than the English wish fails as well. The `parts` of the result are these pieces; the
  // `parts` handed to `wish.all` are the imported vocabulary.
  const asked = (prompt: string) =>
    askedFor(prompt).parts.map(({ english }) => {
      const wish = readWish(english)
      return [wish.all(parts), wish.colours, wish.has(...removing), wish.has(...orders.grey), ageIn(english)]
    })

  // The order within a row matters: first the code, then two scenes, then the changes for age,
  // background, black and white, and the blue dress. They are matched by position with the English
  // lists in the test body.
  it.each([
    [
      'ca',
      'un gat a la lluna',
      'un cotxe vermell a la ciutat de nit',
      'fes-me més gran, si us plau',
      'treu el fons',
      'posa la foto en blanc i negre',
      'vull el vestit blau',
    ],
    [
      'hr',
      'mačka na Mjesecu',
      'crveni auto u gradu noću',
      'napravi me starijom',
      'ukloni pozadinu, molim te',
      'želim crno-bijelu fotografiju',
      'neka haljina bude plava',
    ],
    [
      'cs',
      'kočka na Měsíci',
      'červené auto v noci ve městě',
      'chci vypadat starší',
      'odstraň prosím pozadí',
      'udělej z toho černobílou fotku',
      'změň šaty na modré',
    ],
    [
      'da',
      'en kat på månen',
      'en rød bil i byen om natten',
      'gør mig ældre',
      'fjern baggrunden, tak',
      'gør billedet sort-hvidt',
      'lav kjolen blå',
    ],
    [
      'nl',
      'een kat op de maan',
      'een rode auto in de stad bij nacht',
      'maak me ouder',
      'haal de achtergrond weg alsjeblieft',
      'maak de foto zwart-wit',
      'maak de jurk blauw',
    ],
    [
      'fi',
      'kissa kuussa',
      'punainen auto kaupungissa yöllä',
      'tee minusta vanhempi',
      'poista tausta kiitos',
      'tee kuvasta mustavalkoinen',
      'vaihda mekko siniseksi',
    ],
    [
      'el',
      'μια γάτα στο φεγγάρι',
      'ένα κόκκινο αυτοκίνητο στην πόλη τη νύχτα',
      'κάνε με μεγαλύτερο',
      'βγάλε το φόντο σε παρακαλώ',
      'κάνε τη φωτογραφία ασπρόμαυρη',
      'κάνε το φόρεμα μπλε',
    ],
    [
      'he',
      'חתול על הירח',
      'מכונית אדומה בעיר בלילה',
      'תעשה אותי מבוגר יותר',
      'תמחק בבקשה את הרקע',
      'תהפוך את התמונה לשחור לבן',
      'תעשה את השמלה כחולה',
    ],
    [
      'hu',
      'egy macska a holdon',
      'piros autó a városban éjszaka',
      'öregíts meg',
      'távolítsd el a hátteret',
      'legyen fekete-fehér a kép',
      'legyen kék a ruha',
    ],
    [
      'id',
      'kucing di bulan',
      'mobil merah di kota pada malam hari',
      'buat saya lebih tua',
      'tolong hapus latar belakangnya',
      'ubah fotonya jadi hitam putih',
      'ubah gaunnya jadi biru',
    ],
    [
      'ms',
      'seekor kucing di bulan',
      'kereta merah di bandar pada waktu malam',
      'jadikan saya lebih tua',
      'tolong buang latar belakang',
      'tukar gambar ini jadi hitam putih',
      'tukar gaun itu jadi biru',
    ],
    [
      'no',
      'en katt på månen',
      'en rød bil i byen om natten',
      'gjør meg eldre',
      'fjern bakgrunnen, takk',
      'gjør bildet svart-hvitt',
      'gjør kjolen blå',
    ],
    [
      'pl',
      'kot na księżycu',
      'czerwony samochód w mieście nocą',
      'postarz mnie, chcę być starsza',
      'usuń proszę tło',
      'zrób zdjęcie czarno-białe',
      'zmień sukienkę na niebieską',
    ],
    [
      'ro',
      'o pisică pe lună',
      'o mașină roșie în oraș noaptea',
      'fă-mă mai bătrână',
      'șterge fundalul te rog',
      'fă poza alb-negru',
      'vreau rochia albastră',
    ],
    [
      'sk',
      'mačka na Mesiaci',
      'červené auto v noci v meste',
      'chcem vyzerať staršia',
      'odstráň prosím pozadie',
      'urob z toho čiernobielu fotku',
      'zmeň šaty na modré',
    ],
    [
      'sv',
      'en katt på månen',
      'en röd bil i staden på natten',
      'gör mig äldre',
      'ta bort bakgrunden, tack',
      'gör bilden svartvit',
      'gör klänningen blå',
    ],
    [
      'th',
      'แมวบนดวงจันทร์',
      'รถสีแดงในเมืองตอนกลางคืน',
      'ทำให้ฉันแก่ขึ้น',
      'ช่วยลบพื้นหลังหน่อย',
      'ทำรูปให้เป็นขาวดำ',
      'เปลี่ยนชุดเดรสเป็นสีน้ำเงิน',
    ],
    [
      'uk',
      'кіт на Місяці',
      'червона машина в місті вночі',
      'зроби мене старшою',
      'прибери фон, будь ласка',
      'зроби фото чорно-білим',
      'зроби сукню синьою',
    ],
    [
      'vi',
      'một con mèo trên mặt trăng',
      'một chiếc xe hơi màu đỏ trong thành phố về đêm',
      'làm tôi già hơn',
      'xóa phông nền giúp tôi',
      'chuyển ảnh thành đen trắng',
      'đổi váy thành màu xanh dương',
    ],
  ])('%s', (_language, ...wishes) => {
    const scenes = ['a cat on the moon', 'a red car in the city at night']
    const changes = ['make me older', 'remove the background', 'make it black and white', 'make the dress blue']
    // Whole lists are compared, so a row that lacks a wish fails by its length instead of being
    // skipped.
    expect(wishes.slice(0, 2).map(sceneOf)).toEqual(scenes.map(sceneOf))
    expect(wishes.slice(2).map(asked)).toEqual(changes.map(asked))
  })
})

it('gives an idea of the app the same picture in every language', () => {
  const shown = readFileSync('public/packages/funnel_aicreate/assets/imgen/inspirations/config.json', 'utf8')
  const moving = readFileSync('public/assets/rfw/motion.content.json', 'utf8')
  // Takes each flat object behind "prompt", also across several lines. A text that contains a
  // curly brace would keep its object from matching.
  const told = [...`${shown}${moving}`.matchAll(/"prompt": (\{[^{}]*\})/g)].map(([, texts]) => JSON.parse(texts!))
  // Without this, a changed file format could leave nothing to loop over and the test would still
  // pass.
  expect(told.length).toBeGreaterThan(20)
  // The idea stands on both sides of the comparison so that a failure shows which one it was.
  for (const { en, ...others } of told)
    for (const idea of Object.values<string>(others)) expect([idea, inEnglish(idea)]).toEqual([idea, en])
  expect(inEnglish('Een vos in een besneeuwd bos')).toBe('A fox in a snowy forest')
  // The whole prompt is no listed idea, so `ideaInEnglish` drops phrases from the end: of two
  // parts the first one matches, and the style is joined on again behind its comma.
  expect(inEnglish('Лиса в снежном лесу, as an oil painting')).toBe('A fox in a snowy forest, as an oil painting')
  expect(inEnglish('雪の森のキツネ')).toBe('A fox in a snowy forest')
})

// The expected texts are put together word by word and keep the order of the original, hence
// "beard the remove". In the first row the colon and the full stop part three sentences: only the
// middle one is translated, while "the" marks the other two as English.
it.each([
  ['Change the outfit: ein rotes Kleid. Keep the face.', 'change the outfit a red dress keep the face'],
  ['une tasse de thé et une fleur rouge', 'a cup of tea and a red flower'],
  ['Mach die Haare blond', 'make the hair blonde'],
  ['ponme gafas de sol', 'add sunglasses'],
  ['сделай меня старше', 'make me older'],
  ['Mach es schöner', 'make the beautiful'],
  ['ひげを消して', 'beard the remove'],
  ['수염을 지워줘', 'beard remove'],
  ['foto para el currículum', 'application photo'],
  ['Mach ein Bewerbungsfoto daraus', 'make a application photo'],
  ['photo d’identité', 'passport photo'],
  ['証明写真', 'passport photo'],
])('understands changes to a photo, also beside English sentences: %s', (prompt, text) => {
  expect(readWish(prompt).text).toBe(text)
})

// An unknown word must not vanish in translation. `named` turns it into "x" and four base-36
// digits per letter, so "зебра" begins with "x00tz", which no vocabulary knows.
it.each(['ein Haus und ein Gürteltier', 'зебра в лесу', '森のシマウマ', '숲속의 얼룩말'])(
  'says that it did not understand everything: %s',
  (prompt) => expect(sceneOf(prompt).understood).toBe(false),
)

describe('English prompts keep their pictures', () => {
  const unchanged = (prompt: string) => {
    // Accents have to go before other characters become spaces, or the split-off accent would turn
    // "château" into "cha teau". A character such as 愛 does become a space, so the sentence is
    // expected without it.
    const letters = prompt.normalize('NFD').replace(/[\u0300-\u036f]/g, '')
    expect(readWish(prompt).text).toBe(
      letters
        .toLowerCase()
        .replace(/[^a-z0-9&]+/g, ' ')
        .trim(),
    )
  }

  // These hold words that other languages have too. "With" settles the sentence about the chat at
  // once; "fine", "hat", "pet" and "beer" are listed in `plainEnglish`, so they do not count as
  // signs of another language.
  it.each([
    'Dia de los Muertos, skull portrait',
    'Rio de Janeiro beach, sunset',
    'Clark Kent, Calvin Klein suit',
    'French château, vineyard',
    'film noir detective. Rouge lips!',
    'a chat with a kind man in a hut at the strand, die hard',
    'kanji 愛 on a wall',
    'UN troops',
    'Oslo by night',
    'fat cat on a boat, late fall',
    'a fine man in a hat, pet beer',
  ])('%s', unchanged)

  it('also those that come with the app', () => {
    const ideas = readFileSync('public/packages/funnel_aicreate/assets/imgen/inspirations/config.json', 'utf8')
    // Relies on "en" being the first key and on its text ending the line, as the match runs to the
    // last quote there. `JSON.parse` then resolves escaped quotes.
    const prompts = [...ideas.matchAll(/"prompt": \{\s*"en": (".*")/g)].map(([, text]) => JSON.parse(text!) as string)
    expect(prompts.length).toBeGreaterThan(10)
    // Stricter than `unchanged`: capitals, accents and punctuation have to survive, too.
    for (const prompt of prompts) expect(inEnglish(prompt)).toBe(prompt)
  })
})
