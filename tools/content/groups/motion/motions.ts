/*
 * Holds the motion templates as plain data: shelves of motions, each with a name, a sentence and
 * what its example is filmed from. There is no logic here beyond a small helper for backgrounds.
 * The tables are read twice, once to film an example for each motion and once to write its card,
 * so one entry changes both. Order and keys carry meaning: shelves and motions are listed as they
 * stand here, and the keys end up in file names and section names.
 */
import type { Before, Sitter } from '../../filmed'
import type { Setting } from '../../scene'

/**
 * Size of an example in pixels, except on `face2` shelves, which use the width for both sides. 320
 * / 426 is about 0.751, which fits the `aspectRatio` of 0.75 written for the upright cards; a new
 * size has to keep that ratio or the cards must change with it.
 */
export const size = { width: 320, height: 426 }
/**
 * Ends in a slash because paths are simply appended: with `videos/smile.mp4` it gives
 * `assets/motion/videos/smile.mp4`. The catalogue names the clips without this part and gives
 * `root` next to them, so a clip is found only if tasks and catalogue use the same value.
 */
export const root = 'assets/motion/'

/** A template, and the photos that its example is made of: the generator gets its sentence and nothing else. */
export interface Motion {
  /**
   * One text in six languages, parted by `|` and in a fixed order: English, German, French,
   * Spanish, Italian, Portuguese. 'Yes!|Ja!|Oui !|¡Sí!|Sì!|Sim!' shows the pattern. The languages
   * are told apart by position alone, so a part that is left out would shift those after it, and a
   * text that is the same in several languages is repeated, as 'Film noir' is.
   */
  name: string
  /**
   * Used for the example and for the step stored with the card, so that the clip shows what the
   * same sentence asks for. It is in English only, unlike the name. Everything wanted must be in
   * its words, as there is no other field for weather, camera or style: 'The person laughs in a
   * comic' asks for the movement and the look at once. After a change the clip has to be made
   * again, or it shows the old sentence.
   */
  prompt: string
  /**
   * The number has to suit the shelf, which the type does not check: one sitter on `face1`
   * shelves, two on `face2` shelves, in the order in which their photos enter the film. It is
   * optional because a motion may have a `place` instead; each motion below sets exactly one of
   * the two. If both were set, the place would be filmed and the people ignored.
   */
  people?: readonly Sitter[]
  /** Weather and cameras also work on places without anybody. */
  place?: Before
  /** The moment that stands for it. */
  poster?: number
}

/**
 * A row of the catalogue. What is set here holds for all of its motions, so a motion that needs
 * another kind of photo belongs on another shelf: `photos` settles the shape of the clip, the
 * feature and the kind of picture asked for, and no motion can override it.
 */
export interface Shelf {
  /**
   * In six languages like the names. The title of `alive` is used a second time, as the name of
   * the first hero card, so it must also make sense away from its row.
   */
  title: string
  subtitle: string
  /** What a person picks: a photo with one face, one of each of two people, or any picture. */
  photos: 'face1' | 'face2' | 'none'
  /**
   * The key becomes the file name without its shelf, so it must be unique across all shelves and
   * not only within this one: a second `smile` elsewhere would aim at the same `videos/smile.mp4`.
   * Cards appear in the order of the entries. That holds for keys that are words; JavaScript moves
   * keys that look like whole numbers, such as `2024`, to the front.
   */
  motions: Record<string, Motion>
}

/**
 * `as const` keeps 'disc' as that very word in the type; without it `form` would widen to
 * `string`, and the colours to a list of any length.
 */
const fresh = { colours: ['#d4f4e8', '#3aa08a'], form: 'disc' } as const
/**
 * Goes behind the sitter of `surprise`, as `fresh` does for `nope`. Backgrounds needed once are
 * mostly written where they are used.
 */
const pink = { colours: ['#ffd8e8', '#d85a90'], form: 'rays' } as const
/**
 * Builds a background that shows a landscape. The result is used in two roles, behind a sitter as
 * `before` and alone as the `place` of a motion, so it has to fit both types. `view('snow', 'day',
 * 6)` gives the two fixed colours and `{ place: 'snow', time: 'day', seed: 6 }`; `snowsmile` and
 * `snowfall` both use exactly this one. With the place alone, time and seed fall back to 'day' and
 * 5. The type of `place` is taken from `Setting`, so a landscape unknown there does not compile.
 */
const view = (place: NonNullable<Setting['view']>['place'], time: 'day' | 'sunset' | 'dusk' = 'day', seed = 5) =>
  ({ colours: ['#ffe6b8', '#6a90c0'], view: { place, time, seed } }) as const

/**
 * The keys of the shelves become section names. `alive` is also named outright by the hero card,
 * which reads its title and opens its section: renaming it would make the catalogue fail. As the
 * type is a record with any string as key, the compiler does not notice. Motions without a
 * `poster` get 0.5; the others set it themselves, such as 0.26 for both motions that turn the head
 * and 0.4 for every pair in `together`. A new shelf needs no other code, since clips and rows are
 * both derived from this table.
 */
export const shelves: Record<string, Shelf> = {
  alive: {
    title: 'Living portraits|Lebendige Porträts|Portraits vivants|Retratos vivos|Ritratti vivi|Retratos vivos',
    subtitle:
      'One photo, one moment of life|Ein Foto, ein Augenblick Leben|Une photo, un instant de vie|Una foto, un instante de vida|Una foto, un istante di vita|Uma foto, um instante de vida',
    photos: 'face1',
    motions: {
      smile: {
        name: 'Warm smile|Warmes Lächeln|Sourire chaleureux|Sonrisa cálida|Sorriso caldo|Sorriso caloroso',
        prompt: 'The person smiles',
        people: [{ who: 'anjali' }],
      },
      wink: {
        name: 'Wink|Zwinkern|Clin d’œil|Guiño|Occhiolino|Piscadela',
        prompt: 'The person winks',
        people: [{ who: 'luis' }],
      },
      laugh: {
        name: 'Big laugh|Lautes Lachen|Grand éclat de rire|Gran carcajada|Grande risata|Gargalhada',
        prompt: 'The person laughs',
        people: [{ who: 'ella' }],
      },
      surprise: {
        name: 'Surprise|Überraschung|Surprise|Sorpresa|Sorpresa|Surpresa',
        prompt: 'The person is surprised',
        people: [{ who: 'nora', pose: 'studio', before: pink }],
      },
      nod: {
        name: 'Yes!|Ja!|Oui !|¡Sí!|Sì!|Sim!',
        prompt: 'The person nods',
        people: [{ who: 'marco' }],
      },
      look: {
        name: 'Look around|Umschauen|Regard autour|Mirar alrededor|Sguardo intorno|Olhar ao redor',
        prompt: 'The person turns the head',
        people: [{ who: 'samira' }],
        poster: 0.26,
      },
    },
  },
  feelings: {
    title:
      'Say it with your face|Sag es mit dem Gesicht|Dites-le avec le visage|Dilo con la cara|Dillo con il viso|Diga com o rosto',
    subtitle:
      'Big feelings, no words|Große Gefühle, keine Worte|De grands sentiments, sans un mot|Grandes sentimientos sin palabras|Grandi emozioni, senza parole|Grandes emoções, sem palavras',
    photos: 'face1',
    motions: {
      kiss: {
        name: 'A kiss for you|Ein Kuss für dich|Un baiser pour toi|Un beso para ti|Un bacio per te|Um beijo para você',
        prompt: 'The person gives a kiss',
        people: [{ who: 'zoe' }],
        poster: 0.42,
      },
      talk: {
        name: 'Tell a story|Erzähl was|Raconte|Cuéntame|Racconta|Conte uma história',
        prompt: 'The person tells a story',
        people: [{ who: 'nora' }],
        poster: 0.3,
      },
      sing: {
        name: 'Sing along|Sing mit|Chante avec moi|Canta conmigo|Canta con me|Cante comigo',
        prompt: 'The person sings a song',
        people: [{ who: 'leyla' }],
      },
      daydream: {
        name: 'Daydream|Tagtraum|Rêverie|Ensoñación|Sogno a occhi chiusi|Sonhar acordado',
        prompt: 'The person closes the eyes and breathes',
        people: [{ who: 'finn' }],
        poster: 0.3,
      },
      sad: {
        name: 'So sad|So traurig|Si triste|Qué triste|Che tristezza|Que triste',
        prompt: 'The person is sad',
        people: [{ who: 'luis', pose: 'studio', before: { colours: ['#dfe8f0', '#7a90b0'], form: 'hill' } }],
      },
      angry: {
        name: 'Grumpy|Grummelig|Grognon|De mal humor|Di cattivo umore|De mau humor',
        prompt: 'The person is angry',
        people: [{ who: 'marco', pose: 'studio', before: { colours: ['#ffd0b8', '#c85a4a'], form: 'rays' } }],
      },
    },
  },
  together: {
    title: 'The two of you|Ihr zwei|Vous deux|Vosotros dos|Voi due|Vocês dois',
    subtitle:
      'Two photos, one place|Zwei Fotos, ein Ort|Deux photos, un seul lieu|Dos fotos, un lugar|Due foto, un luogo|Duas fotos, um lugar',
    photos: 'face2',
    motions: {
      beach: {
        name: 'Sunset at the beach|Sonnenuntergang am Strand|Coucher de soleil à la plage|Atardecer en la playa|Tramonto in spiaggia|Pôr do sol na praia',
        prompt: 'Two people at the beach at sunset',
        people: [{ who: 'luis' }, { who: 'anjali' }],
        poster: 0.4,
      },
      peaks: {
        name: 'In the mountains|In den Bergen|À la montagne|En la montaña|In montagna|Nas montanhas',
        prompt: 'Two people in the mountains',
        people: [{ who: 'finn' }, { who: 'leyla' }],
        poster: 0.4,
      },
      citynight: {
        name: 'City lights|Lichter der Stadt|Lumières de la ville|Luces de la ciudad|Luci della città|Luzes da cidade',
        prompt: 'Two people in the city at night',
        people: [{ who: 'marco' }, { who: 'ella' }],
        poster: 0.4,
      },
      meadow: {
        name: 'Flower meadow|Blumenwiese|Pré fleuri|Prado en flor|Prato fiorito|Campo florido',
        prompt: 'Two people in a meadow',
        people: [{ who: 'nora' }, { who: 'samira' }],
        poster: 0.4,
      },
      snowday: {
        name: 'Snow day|Schneetag|Jour de neige|Día de nieve|Giorno di neve|Dia de neve',
        prompt: 'Two people in the snow',
        people: [{ who: 'anjali' }, { who: 'finn' }],
        poster: 0.4,
      },
      giggle: {
        name: 'Laughing together|Zusammen lachen|Rire ensemble|Reír juntos|Ridere insieme|Rir juntos',
        prompt: 'Two people laugh together',
        people: [{ who: 'zoe' }, { who: 'luis' }],
        poster: 0.4,
      },
    },
  },
  drama: {
    title: 'A little drama|Ein bisschen Drama|Un peu de théâtre|Un poco de drama|Un po’ di scena|Um pouco de drama',
    subtitle:
      'Weather, rhythm and time|Wetter, Rhythmus und Zeit|La météo, le rythme et le temps|Clima, ritmo y tiempo|Meteo, ritmo e tempo|Clima, ritmo e tempo',
    photos: 'face1',
    motions: {
      snowsmile: {
        name: 'First snow|Erster Schnee|Première neige|Primera nieve|Prima neve|Primeira neve',
        prompt: 'The person smiles while snow falls',
        people: [{ who: 'marco', before: view('snow', 'day', 6) }],
      },
      raindream: {
        name: 'Summer rain|Sommerregen|Pluie d’été|Lluvia de verano|Pioggia estiva|Chuva de verão',
        prompt: 'The person closes the eyes in the rain',
        people: [{ who: 'samira' }],
      },
      years: {
        name: 'Years go by|Jahre vergehen|Les années passent|Pasan los años|Passano gli anni|Os anos passam',
        prompt: 'The person grows older',
        people: [{ who: 'finn', face: 0.5 }],
        poster: 0.6,
      },
      groove: {
        name: 'Feel the beat|Im Takt|Dans le rythme|Siente el ritmo|Senti il ritmo|Sinta o ritmo',
        prompt: 'The person dances',
        people: [{ who: 'luis' }],
      },
      nope: {
        name: 'No way!|Auf keinen Fall!|Pas question !|¡Ni hablar!|Neanche per idea!|Nem pensar!',
        prompt: 'The person shakes the head',
        people: [{ who: 'ella', pose: 'studio', before: fresh }],
        poster: 0.24,
      },
      thunder: {
        name: 'Thunder|Donner|Tonnerre|Trueno|Tuono|Trovão',
        prompt: 'The person is surprised by a storm',
        people: [{ who: 'nora', pose: 'outdoors', face: 0.3, before: view('hills', 'dusk', 9) }],
      },
    },
  },
  camera: {
    title:
      'Camera moves|Kamerafahrten|Mouvements de caméra|Movimientos de cámara|Movimenti di camera|Movimentos de câmera',
    subtitle:
      'Depth for any picture|Tiefe für jedes Bild|De la profondeur pour chaque image|Profundidad para cualquier imagen|Profondità per ogni immagine|Profundidade para qualquer imagem',
    photos: 'none',
    motions: {
      closer: {
        name: 'Closer|Näher|Plus près|Más cerca|Più vicino|Mais perto',
        prompt: 'The camera comes closer',
        people: [{ who: 'finn', pose: 'outdoors', face: 0.15, y: 0.24 }],
      },
      reveal: {
        name: 'The reveal|Die Enthüllung|La révélation|La revelación|La rivelazione|A revelação',
        prompt: 'The camera moves away',
        people: [{ who: 'zoe', pose: 'outdoors', wears: ['clothes/stripes'], face: 0.15, y: 0.24 }],
      },
      orbit: {
        name: 'Orbit|Umkreisen|En orbite|En órbita|In orbita|Em órbita',
        prompt: 'The camera moves in a circle',
        people: [{ who: 'luis', pose: 'outdoors', face: 0.15, y: 0.24 }],
        poster: 0.3,
      },
      travelling: {
        name: 'Tracking shot|Kamerafahrt|Travelling|Travelling|Carrellata|Travelling',
        prompt: 'The camera pans to the right',
        people: [{ who: 'nora', pose: 'outdoors', face: 0.15, y: 0.24 }],
      },
      crane: {
        name: 'Rising|Aufwärts|Vers le haut|Hacia arriba|Verso l’alto|Para cima',
        prompt: 'The camera rises',
        people: [{ who: 'marco', pose: 'outdoors', wears: ['clothes/red'], face: 0.15, y: 0.24 }],
      },
      sideways: {
        name: 'Passing by|Im Vorbeigehen|En passant|Al pasar|Di passaggio|De passagem',
        prompt: 'The camera moves to the left',
        people: [{ who: 'samira', pose: 'outdoors', face: 0.15, y: 0.24 }],
      },
    },
  },
  painted: {
    title: 'Painted moments|Gemalte Momente|Instants peints|Momentos pintados|Momenti dipinti|Momentos pintados',
    subtitle:
      'A portrait that comes alive|Ein Porträt wird lebendig|Un portrait qui prend vie|Un retrato que cobra vida|Un ritratto che prende vita|Um retrato que ganha vida',
    photos: 'face1',
    motions: {
      aquarelle: {
        name: 'Watercolor smile|Aquarell-Lächeln|Sourire à l’aquarelle|Sonrisa de acuarela|Sorriso ad acquerello|Sorriso em aquarela',
        prompt: 'The person smiles in a watercolour',
        people: [{ who: 'ella' }],
      },
      comicface: {
        name: 'Comic hero|Comicheld|Héros de BD|Héroe de cómic|Eroe dei fumetti|Herói dos quadrinhos',
        prompt: 'The person laughs in a comic',
        people: [{ who: 'luis' }],
      },
      gallery: {
        name: 'In the gallery|In der Galerie|À la galerie|En la galería|In galleria|Na galeria',
        prompt: 'The person turns the head in an oil painting',
        people: [{ who: 'leyla', before: { colours: ['#f6dcc0', '#a8583a'], form: 'arch' } }],
        poster: 0.26,
      },
      noirwink: {
        name: 'Film noir|Film noir|Film noir|Cine negro|Film noir|Filme noir',
        prompt: 'The person winks in a noir film',
        people: [{ who: 'marco', pose: 'studio', before: view('city', 'dusk', 9) }],
      },
      neonnod: {
        name: 'Neon night|Neonnacht|Nuit néon|Noche de neón|Notte al neon|Noite neon',
        prompt: 'The person dances in neon',
        people: [{ who: 'anjali' }],
        poster: 0.4,
      },
      fairytale: {
        name: 'Fairy tale|Märchen|Conte de fées|Cuento de hadas|Fiaba|Conto de fadas',
        prompt: 'The person is surprised in an anime',
        people: [{ who: 'samira' }],
      },
    },
  },
  weather: {
    title:
      'Weather for your picture|Wetter für dein Bild|La météo de votre image|Clima para tu foto|Meteo per la tua foto|Clima para a sua foto',
    subtitle:
      'Any photo, any sky|Jedes Foto, jeder Himmel|Toutes les photos, tous les ciels|Cualquier foto, cualquier cielo|Ogni foto, ogni cielo|Qualquer foto, qualquer céu',
    photos: 'none',
    motions: {
      snowfall: {
        name: 'Snowfall|Schneefall|Chute de neige|Nevada|Nevicata|Neve caindo',
        prompt: 'Snow falls and the camera comes closer',
        place: view('snow', 'day', 6),
      },
      downpour: {
        name: 'Rain|Regen|Pluie|Lluvia|Pioggia|Chuva',
        prompt: 'Rain falls and the camera moves to the left',
        place: view('city', 'dusk', 12),
      },
      mist: {
        name: 'Morning mist|Morgennebel|Brume du matin|Niebla matinal|Nebbia del mattino|Névoa da manhã',
        prompt: 'Mist and the camera comes closer',
        place: view('hills', 'day', 14),
      },
      tempest: {
        name: 'Thunderstorm|Gewitter|Orage|Tormenta|Temporale|Tempestade',
        prompt: 'A storm and the camera moves away',
        place: view('sea', 'dusk', 11),
      },
      goldenhour: {
        name: 'Golden hour|Goldene Stunde|Heure dorée|Hora dorada|Ora d’oro|Hora dourada',
        prompt: 'Golden-hour light and the camera pans to the right',
        place: view('meadow', 'day', 8),
      },
      iceage: {
        name: 'Ice age|Eiszeit|Âge de glace|Era de hielo|Era glaciale|Era do gelo',
        prompt: 'Frosty light and the camera rises',
        place: view('canyon', 'day', 5),
      },
    },
  },
}
