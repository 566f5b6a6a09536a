import type { Look } from '@server/generator/looks/looks'
import type { Name } from '../../cast'
import { lights, type View } from '../../grounds'
import { skullPaint } from '../../people/paint'
import type { Changes } from '../../people/person'
import type { Setting } from '../../scene'
import { falling } from '../../tricks'

export const size = { width: 384, height: 512 }
export const root = 'packages/funnel_avatars/assets/avatars/'

export interface Template {
  name: string
  who: readonly Name[]
  changes?: Changes
  setting: Partial<Setting>
  /** What comes after "Portrait of this person". */
  prompt: string
  look?: Look
  style: 'photo' | 'costume' | 'art'
  air?: string
}

export interface Shelf {
  title: string
  subtitle: string
  colours: readonly (readonly [string, string])[]
  templates: Record<string, Template>
}

const costume = (name: string, who: Name, costumed: Changes, setting: Partial<Setting>, prompt: string): Template => ({
  name,
  who: [who],
  changes: costumed,
  setting,
  prompt,
  style: 'costume',
})
const snow = falling(size.width, size.height, 0.35, ['#fff'], 60, 0.011)
const glow = (colours: readonly string[]) => `<g opacity=".4">${lights(size.width, size.height, 6, colours, 20)}</g>`

export const shelves: Record<string, Shelf> = {
  studio: {
    title:
      'Studio portraits|Studioporträts|Portraits studio|Retratos de estudio|Ritratti in studio|Retratos de estúdio',
    subtitle:
      'For work, profiles and applications|Für Beruf, Profil und Bewerbung|Pour le travail, les profils et les candidatures|Para el trabajo, perfiles y solicitudes|Per lavoro, profili e candidature|Para trabalho, perfis e candidaturas',
    colours: [
      ['#e8ecf2', '#93a4ba'],
      ['#f1e7dc', '#bf9f86'],
      ['#dfe8e4', '#7f9f96'],
    ],
    templates: {
      navy: {
        name: 'Navy suit|Dunkelblauer Anzug|Costume marine|Traje azul marino|Abito blu|Terno azul-marinho',
        who: ['omar'],
        changes: { outfit: 'suit', clothes: ['#24324a', '#8e1b2e'] },
        setting: { form: 'window' },
        prompt: 'in a navy suit with a tie, soft studio light, plain grey backdrop',
        style: 'photo',
      },
      blazer: {
        name: 'Warm blazer|Warmer Blazer|Blazer chaleureux|Blazer cálido|Blazer caldo|Blazer quente',
        who: ['mei'],
        setting: { form: 'disc' },
        prompt: 'in an elegant blazer, warm studio light, beige backdrop',
        style: 'photo',
      },
      turtleneck: {
        name: 'Founder|Gründerin|Fondatrice|Fundadora|Fondatrice|Fundadora',
        who: ['priya'],
        changes: { clothes: ['#17181d', '#fff'] },
        setting: { form: 'arch' },
        prompt: 'in a black turtleneck sweater, calm studio light, green-grey backdrop',
        style: 'photo',
      },
      shirt: {
        name: 'Open collar|Offener Kragen|Col ouvert|Cuello abierto|Colletto aperto|Colarinho aberto',
        who: ['viktor'],
        setting: { form: 'window' },
        prompt: 'in a light blue shirt, daylight from a window, bright backdrop',
        style: 'photo',
      },
      glasses: {
        name: 'Smart glasses|Kluge Brille|Lunettes chic|Gafas elegantes|Occhiali eleganti|Óculos elegantes',
        who: ['maya'],
        changes: { outfit: 'blazer', clothes: ['#6a3f58', '#f3ede2'], glasses: { shape: 'round', colour: '#1d1a1c' } },
        setting: { form: 'disc' },
        prompt: 'in a plum suit jacket with round glasses, studio light',
        style: 'photo',
      },
      evening: {
        name: 'Black tie|Abendgarderobe|Tenue de soirée|Gala de etiqueta|Abito da sera|Traje a rigor',
        who: ['kofi'],
        changes: { costume: 'tuxedo', clothes: ['#17181d', '#17181d'] },
        setting: { colours: ['#cfc6d8', '#4d4560'], form: 'window' },
        prompt: 'in a black tuxedo suit with a bow tie, evening studio light',
        style: 'photo',
      },
      doctor: {
        name: 'In the clinic|In der Klinik|À la clinique|En la clínica|In clinica|Na clínica',
        who: ['zara'],
        changes: { costume: 'doctor', clothes: ['#5fa8b8', '#fff'] },
        setting: { colours: ['#dff3f2', '#6fb4b8'], form: 'rings' },
        prompt: 'as a doctor in a white coat with a stethoscope, bright clinic light',
        style: 'photo',
      },
      leather: {
        name: 'Leather and light|Leder und Licht|Cuir et lumière|Cuero y luz|Pelle e luce|Couro e luz',
        who: ['sam'],
        changes: { costume: 'leather', clothes: ['#1d1b1e', '#e9e4da'], glasses: null },
        setting: { colours: ['#ffd7c2', '#c2554f'], form: 'hill' },
        prompt: 'in a black leather jacket, warm coloured studio light',
        style: 'photo',
      },
    },
  },
  legends: {
    title: 'Heroes and legends|Helden und Legenden|Héros et légendes|Héroes y leyendas|Eroi e leggende|Heróis e lendas',
    subtitle:
      'Step into another story|Tritt in eine andere Geschichte|Entrez dans une autre histoire|Entra en otra historia|Entra in un’altra storia|Entre em outra história',
    colours: [
      ['#ffe2a0', '#c9682f'],
      ['#e7c8ff', '#6a3fb0'],
      ['#ffd0b0', '#a83a4a'],
    ],
    templates: {
      king: costume(
        'The crown|Die Krone|La couronne|La corona|La corona|A coroa',
        'tom',
        { costume: 'king', clothes: ['#8e1b2e', '#3a1f5c'] },
        { form: 'rays' },
        'as a royal king with a golden crown and a red robe, palace light',
      ),
      queen: costume(
        'Her majesty|Ihre Majestät|Sa majesté|Su majestad|Sua maestà|Sua majestade',
        'ada',
        { costume: 'queen', clothes: ['#27418f', '#d9c2e8'] },
        { form: 'arch' },
        'as a royal queen with a jewelled crown and a blue robe, palace light',
      ),
      knight: costume(
        'Knight|Ritterin|Chevalière|Caballera|Cavaliera|Cavaleira',
        'lena',
        { costume: 'knight', clothes: ['#9aa3ad', '#8e1b2e'] },
        { view: { place: 'mountains', time: 'dawn', seed: 4 } },
        'as a knight in shining armour, mountains at dawn',
      ),
      wizard: costume(
        'Wizard|Zauberer|Magicien|Mago|Mago|Mago',
        'emil',
        { costume: 'wizard', clothes: ['#34308a', '#d9d2f0'], beard: 'long' },
        { view: { place: 'forest', time: 'night', seed: 6 } },
        'as a wizard with a pointed hat and a robe with stars, forest at night',
      ),
      hero: costume(
        'Superhero|Superheld|Super-héros|Superhéroe|Supereroe|Super-herói',
        'kofi',
        { costume: 'hero', clothes: ['#1f4fb0', '#c3202f'] },
        { form: 'rays', colours: ['#ffd45c', '#e0502f'] },
        'as a superhero with a cape and an emblem, dramatic light',
      ),
      pirate: costume(
        'Pirate captain|Piratenkapitänin|Capitaine pirate|Capitana pirata|Capitana pirata|Capitã pirata',
        'maya',
        { costume: 'pirate', clothes: ['#7a1f25', '#fff'] },
        { view: { place: 'sea', time: 'sunset', seed: 3 } },
        'as a pirate captain with a hat, the sea at sunset',
      ),
      viking: costume(
        'Viking|Wikinger|Viking|Vikingo|Vichingo|Viking',
        'viktor',
        { costume: 'viking', clothes: ['#5b4630', '#fff'], beard: 'full' },
        { view: { place: 'snow', time: 'day', seed: 8 } },
        'as a viking knight with a fur collar, snowy mountains',
      ),
      pharaoh: costume(
        'On the Nile|Am Nil|Sur le Nil|En el Nilo|Sul Nilo|No Nilo',
        'priya',
        {
          costume: 'pharaoh',
          clothes: ['#1c4fa0', '#fff'],
          makeup: { lips: '#8e2f2a', lipStrength: 0.6, lids: '#1c4fa0', lidStrength: 0.7, blush: 0.4, liner: 1 },
        },
        { view: { place: 'desert', time: 'sunset', seed: 5 } },
        'as a royal pharaoh with a golden collar, desert at sunset',
      ),
    },
  },
  jobs: {
    title: 'Dream jobs|Traumberufe|Métiers de rêve|Trabajos soñados|Lavori da sogno|Profissões dos sonhos',
    subtitle:
      'What did you want to be?|Was wolltest du werden?|Que vouliez-vous devenir ?|¿Qué querías ser?|Cosa volevi diventare?|O que você queria ser?',
    colours: [
      ['#c9f4ea', '#239a94'],
      ['#ffe6a6', '#ee8f3a'],
      ['#cfe0ff', '#4a78d8'],
    ],
    templates: {
      astronaut: costume(
        'Astronaut|Astronautin|Astronaute|Astronauta|Astronauta|Astronauta',
        'yuki',
        { costume: 'astronaut', clothes: ['#eceae4', '#e8792b'] },
        { view: { place: 'space', seed: 9 }, soft: 0.5, colours: ['#9fb4ff', '#3a2f80'] },
        'as an astronaut in a white space suit, planets and stars',
      ),
      chef: costume(
        'Head chef|Chefkoch|Chef de cuisine|Chef de cocina|Capocuoco|Chef de cozinha',
        'dario',
        { costume: 'chef', clothes: ['#c3202f', '#fff'] },
        { form: 'disc' },
        'as a chef with a tall white hat, warm kitchen light',
      ),
      racer: costume(
        'Race driver|Rennfahrerin|Pilote de course|Piloto de carreras|Pilota da corsa|Piloto de corrida',
        'ines',
        { costume: 'racer', clothes: ['#d8262c', '#f4efe6'] },
        { form: 'rays', colours: ['#ffe6e0', '#d8434a'] },
        'as a race driver in a red leather racing suit, bright daylight',
      ),
      graduate: costume(
        'Graduate|Absolvent|Diplômé|Graduado|Laureato|Formando',
        'tom',
        { costume: 'graduate', clothes: ['#1b2440', '#d9a13c'] },
        { view: { place: 'meadow', time: 'day', seed: 12 } },
        'as a graduate with a square cap and a gown, sunny garden',
      ),
      cowboy: costume(
        'Ranch rider|Reiterin|Cavalière du ranch|Vaquera|Cowgirl|Vaqueira',
        'lena',
        { costume: 'cowboy', clothes: ['#3f6fa8', '#c3202f'] },
        { view: { place: 'canyon', time: 'sunset', seed: 4 } },
        'as a cowboy with a brown hat, canyon at sunset',
      ),
      star: costume(
        'On stage|Auf der Bühne|Sur scène|En el escenario|Sul palco|No palco',
        'ada',
        { costume: 'disco', clothes: ['#7c3fc0', '#f0a020'] },
        { form: 'rays', colours: ['#ff9ad0', '#5a2fb0'] },
        'as a singer in a glittering dress, neon stage light',
      ),
      explorer: costume(
        'Explorer|Entdecker|Explorateur|Explorador|Esploratore|Explorador',
        'omar',
        {
          outfit: 'shirt',
          clothes: ['#b79a6a', '#f3ede2'],
          headwear: { kind: 'hat', colours: ['#c9ab78', '#5a3f26'] },
        },
        { view: { place: 'forest', time: 'day', seed: 10 } },
        'as an explorer with a hat, deep green forest',
      ),
    },
  },
  painted: {
    title:
      'Painted by masters|Von Meisterhand|Peint par des maîtres|Pintado por maestros|Dipinto dai maestri|Pintado por mestres',
    subtitle:
      'Your portrait as a work of art|Dein Porträt als Kunstwerk|Votre portrait en œuvre d’art|Tu retrato como obra de arte|Il tuo ritratto come opera d’arte|Seu retrato como obra de arte',
    colours: [
      ['#ffe0b8', '#b8603c'],
      ['#cfe8f4', '#4a86b0'],
      ['#f4d0e0', '#a8507a'],
    ],
    templates: Object.fromEntries(
      (
        [
          [
            'oil',
            'Oil painting|Ölgemälde|Peinture à l’huile|Pintura al óleo|Pittura a olio|Pintura a óleo',
            'ines',
            'oil',
            'as an oil painting with thick brush strokes',
          ],
          [
            'watercolour',
            'Watercolour|Aquarell|Aquarelle|Acuarela|Acquerello|Aquarela',
            'lena',
            'watercolour',
            'as a soft watercolour on paper',
          ],
          [
            'sketch',
            'Pencil sketch|Bleistiftskizze|Croquis au crayon|Dibujo a lápiz|Schizzo a matita|Desenho a lápis',
            'emil',
            'sketch',
            'as a fine pencil sketch',
          ],
          [
            'comic',
            'Comic|Comic|Bande dessinée|Cómic|Fumetto|Quadrinhos',
            'kofi',
            'comic',
            'as a comic drawing with bold ink lines',
          ],
          ['anime', 'Anime|Anime|Anime|Anime|Anime|Anime', 'yuki', 'anime', 'as an anime character'],
          ['pop', 'Pop art|Pop-Art|Pop art|Arte pop|Pop art|Pop art', 'ada', 'pop', 'as pop art in loud colours'],
          [
            'pixel',
            'Pixel art|Pixelkunst|Pixel art|Píxel art|Pixel art|Pixel art',
            'sam',
            'pixel',
            'as pixel art from an old game',
          ],
          [
            'noir',
            'Film noir|Film noir|Film noir|Cine negro|Film noir|Filme noir',
            'omar',
            'noir',
            'in film noir, black and white with hard light',
          ],
          [
            'neon',
            'Neon night|Neonnacht|Nuit néon|Noche de neón|Notte al neon|Noite neon',
            'maya',
            'neon',
            'in neon light at night',
          ],
        ] as const
      ).map(([key, name, who, look, prompt]): [string, Template] => [
        key,
        { name, who: [who], setting: { form: 'disc' }, prompt, look, style: 'art' },
      ]),
    ),
  },
  seasons: {
    title: 'Festive season|Festtage|Saison des fêtes|Temporada festiva|Tempo di festa|Clima de festa',
    subtitle:
      'Cards that nobody else sends|Karten, die sonst niemand verschickt|Des cartes que personne d’autre n’envoie|Tarjetas que nadie más envía|Biglietti che nessun altro manda|Cartões que ninguém mais envia',
    colours: [
      ['#ff8a70', '#8a1a2c'],
      ['#c8ecd8', '#1f6f4f'],
      ['#dcecff', '#5a80c0'],
    ],
    templates: {
      santa: {
        ...costume(
          'Santa|Weihnachtsmann|Père Noël|Papá Noel|Babbo Natale|Papai Noel',
          'emil',
          { costume: 'santa', clothes: ['#b81f24', '#f4efe6'] },
          { form: 'disc' },
          'as Santa in a red coat and hat, falling snow',
        ),
        air: snow,
      },
      elf: {
        ...costume(
          'Little helper|Kleine Helferin|Petite aide|Pequeña ayudante|Piccola aiutante|Ajudante',
          'nia',
          { costume: 'elf', clothes: ['#2f8a4c', '#f4efe6'] },
          { form: 'arch' },
          'as a cheerful elf with a green hat, festive lights',
        ),
        air: glow(['#ffe9a8', '#ffd06a']),
      },
      beanie: {
        name: 'First snow|Erster Schnee|Première neige|Primera nieve|Prima neve|Primeira neve',
        who: ['yuki'],
        changes: {
          outfit: 'sweater',
          clothes: ['#c8302a', '#f4efe6'],
          headwear: { kind: 'beanie', colours: ['#f4efe6', '#c8302a'] },
        },
        setting: { view: { place: 'snow', time: 'day', seed: 21 } },
        prompt: 'in a red sweater and a woollen hat, snowy mountains',
        style: 'photo',
        air: snow,
      },
      parka: {
        name: 'Northern lights|Polarlicht|Aurore boréale|Aurora boreal|Aurora boreale|Aurora boreal',
        who: ['dario'],
        changes: { costume: 'parka', clothes: ['#2d4a6a', '#c9ab86'] },
        setting: { view: { place: 'snow', time: 'night', seed: 9 }, colours: ['#b8f0dc', '#2f4f8a'] },
        prompt: 'in a warm hoodie jacket, snowy mountains at night under northern lights',
        style: 'photo',
      },
      sparkle: {
        name: 'New Year|Silvester|Nouvel An|Año Nuevo|Capodanno|Ano-Novo',
        who: ['mei'],
        changes: { costume: 'gown', clothes: ['#c9a03c', '#f4efe6'] },
        setting: { colours: ['#5a4a8a', '#17122e'], form: 'plain' },
        prompt: 'in a golden evening dress, party lights at midnight',
        style: 'photo',
        air: glow(['#ffd98a', '#fff3d0', '#ff9ad0']),
      },
      witch: costume(
        'Witching hour|Hexenstunde|L’heure des sorcières|La hora bruja|L’ora delle streghe|Hora das bruxas',
        'priya',
        { costume: 'witch', clothes: ['#2b2138', '#e8792b'] },
        { colours: ['#ffab50', '#4a1f63'], form: 'disc' },
        'as a witch wizard with a pointed hat, orange moonlight',
      ),
      vampire: costume(
        'Count of the night|Graf der Nacht|Comte de la nuit|Conde de la noche|Conte della notte|Conde da noite',
        'viktor',
        { costume: 'vampire', clothes: ['#17151c', '#8e1424'], skin: '#e8dcd8', beard: null },
        { colours: ['#d05a6a', '#240c22'], form: 'disc' },
        'as a vampire in a black suit with a high red collar, moonlight',
      ),
      skull: costume(
        'Day of the Dead|Tag der Toten|Jour des morts|Día de Muertos|Giorno dei morti|Dia dos Mortos',
        'maya',
        {
          paint: skullPaint,
          headwear: { kind: 'flowers', colours: ['#e8402f', '#f0a020'] },
          clothes: ['#17151c', '#fff'],
        },
        { colours: ['#ffc04a', '#a82f6a'], form: 'rays' },
        'with a painted skull face and a crown of flowers, colourful light',
      ),
    },
  },
  eras: {
    title:
      'Through the decades|Durch die Jahrzehnte|À travers les décennies|A través de las décadas|Attraverso i decenni|Através das décadas',
    subtitle:
      'A hundred years of style|Hundert Jahre Stil|Cent ans de style|Cien años de estilo|Cent’anni di stile|Cem anos de estilo',
    colours: [
      ['#f4e2c0', '#b07a48'],
      ['#ffc9a0', '#d0503a'],
      ['#c0ecf0', '#5a4fc0'],
    ],
    templates: {
      '1920': {
        ...costume(
          '1920s|1920er|Années 1920|Años 20|Anni ’20|Anos 20',
          'ines',
          {
            costume: 'flapper',
            clothes: ['#1c1a24', '#d9a13c'],
            hair: { style: 'bob', dark: '#1a0f0b', light: '#4a2c1c', grey: 0 },
          },
          { form: 'rays' },
          'in a dress of the 1920s with pearls, vintage photo',
        ),
        look: 'vintage',
      },
      '1940': {
        name: '1940s|1940er|Années 1940|Años 40|Anni ’40|Anos 40',
        who: ['omar'],
        changes: {
          outfit: 'suit',
          clothes: ['#4a4038', '#8e1b2e'],
          headwear: { kind: 'hat', colours: ['#3a3430', '#17151c'] },
        },
        setting: { form: 'window' },
        prompt: 'in a suit and a hat of the 1940s, film noir',
        style: 'photo',
        look: 'noir',
      },
      '1950': {
        name: '1950s|1950er|Années 1950|Años 50|Anni ’50|Anos 50',
        who: ['lena'],
        changes: {
          outfit: 'polka',
          clothes: ['#d0343a', '#f7ead6'],
          headwear: { kind: 'band', colours: ['#d0343a', '#fff'] },
          hair: { style: 'bob', dark: '#6b2409', light: '#d8722f', grey: 0 },
        },
        setting: { colours: ['#c9f0ec', '#4fb0b0'], form: 'disc' },
        prompt: 'in a dotted dress of the 1950s, fresh colours',
        style: 'photo',
      },
      '1970': costume(
        '1970s|1970er|Années 1970|Años 70|Anni ’70|Anos 70',
        'ada',
        { costume: 'disco', clothes: ['#d0603a', '#f0b040'], glasses: { shape: 'shades', colour: '#5a2d1a' } },
        { form: 'rings', colours: ['#ffd06a', '#b8502f'] },
        'in a shirt with a wide collar of the 1970s, disco light',
      ),
      '1980': {
        name: '1980s|1980er|Années 1980|Años 80|Anni ’80|Anos 80',
        who: ['sam'],
        changes: {
          outfit: 'hoodie',
          clothes: ['#25c0c8', '#f04a9a'],
          headwear: { kind: 'band', colours: ['#f04a9a', '#fff'] },
          glasses: null,
        },
        setting: { colours: ['#ff8ad8', '#3f2fb0'], form: 'rays' },
        prompt: 'in a hoodie of the 1980s, neon light',
        style: 'photo',
      },
      '1990': {
        name: '1990s|1990er|Années 1990|Años 90|Anni ’90|Anos 90',
        who: ['kofi'],
        changes: {
          outfit: 'denim',
          clothes: ['#5a86b8', '#f3ede2'],
          headwear: { kind: 'headphones', colours: ['#f2b134', '#24324a'] },
        },
        setting: { view: { place: 'city', time: 'day', seed: 5 } },
        prompt: 'in a denim jacket of the 1990s with headphones, city street',
        style: 'photo',
      },
      kimono: costume(
        'Kyoto spring|Frühling in Kyoto|Printemps à Kyoto|Primavera en Kioto|Primavera a Kyoto|Primavera em Kyoto',
        'yuki',
        {
          costume: 'kimono',
          clothes: ['#b43b4c', '#f6d6cf'],
          hair: { style: 'knot', dark: '#0d0a0b', light: '#2c2523', grey: 0 },
        },
        { colours: ['#ffe4ec', '#e891a8'], form: 'disc' },
        'in a kimono with blossoms, spring light',
      ),
    },
  },
  places: {
    title: 'Around the world|Rund um die Welt|Autour du monde|Por el mundo|Intorno al mondo|Ao redor do mundo',
    subtitle:
      'Travel without packing|Reisen ohne Koffer|Voyagez sans valise|Viaja sin maletas|Viaggia senza valigie|Viaje sem fazer as malas',
    colours: [
      ['#d8f0ff', '#4a9ad0'],
      ['#ffe6b8', '#d98a4a'],
      ['#d8f0d0', '#4f9460'],
    ],
    templates: Object.fromEntries(
      (
        [
          [
            'beach',
            'Island days|Inseltage|Jours d’île|Días de isla|Giorni sull’isola|Dias na ilha',
            'maya',
            { costume: 'lei', clothes: ['#1f8a8f', '#f4c04e'] },
            { place: 'sea', time: 'day', seed: 7 },
            'in a summer shirt with a flower necklace, tropical beach',
          ],
          [
            'alps',
            'Summit|Gipfel|Au sommet|En la cumbre|In vetta|No topo',
            'tom',
            {
              outfit: 'sweater',
              clothes: ['#e4573d', '#fff'],
              headwear: { kind: 'beanie', colours: ['#f2b134', '#fff'] },
            },
            { place: 'mountains', time: 'day', seed: 17 },
            'in a warm sweater on a summit, mountains by day',
          ],
          [
            'metropolis',
            'City lights|Lichter der Stadt|Lumières de la ville|Luces de ciudad|Luci della città|Luzes da cidade',
            'mei',
            { costume: 'leather', clothes: ['#1d1b1e', '#e9e4da'] },
            { place: 'city', time: 'night', seed: 10 },
            'in a leather jacket, big city at night',
          ],
          [
            'dunes',
            'Dunes|Dünen|Dunes|Dunas|Dune|Dunas',
            'zara',
            { clothes: ['#c98a4a', '#fff'], headwear: { kind: 'headscarf', colours: ['#e8d2b0', '#fff'] } },
            { place: 'desert', time: 'sunset', seed: 12 },
            'in a light scarf, desert dunes at sunset',
          ],
          [
            'meadow',
            'Wild flowers|Wildblumen|Fleurs sauvages|Flores silvestres|Fiori di campo|Flores silvestres',
            'lena',
            {
              outfit: 'straps',
              clothes: ['#f4efe6', '#fff'],
              headwear: { kind: 'flowers', colours: ['#f05a78', '#8a6ae0'] },
            },
            { place: 'meadow', time: 'day', seed: 14 },
            'in a summer dress with a crown of flowers, flower meadow',
          ],
          [
            'forest',
            'Deep forest|Tiefer Wald|Forêt profonde|Bosque profundo|Bosco fitto|Floresta densa',
            'kofi',
            { outfit: 'hoodie', clothes: ['#c99a3c', '#fff'] },
            { place: 'forest', time: 'dawn', weather: 'fog', seed: 15 },
            'in a hoodie, misty forest at dawn',
          ],
          [
            'canyon',
            'Red rocks|Rote Felsen|Roches rouges|Rocas rojas|Rocce rosse|Rochas vermelhas',
            'omar',
            { outfit: 'denim', clothes: ['#6a7f9a', '#f3ede2'], glasses: { shape: 'shades', colour: '#17181d' } },
            { place: 'canyon', time: 'day', seed: 16 },
            'in a denim jacket with sunglasses, red canyon',
          ],
        ] as [string, string, Name, Changes, View, string][]
      ).map(([key, name, who, changes, view, prompt]): [string, Template] => [
        key,
        { name, who: [who], changes, setting: { view }, prompt, style: 'photo' },
      ]),
    ),
  },
  pairs: {
    title: 'Better together|Zu zweit|À deux|Mejor juntos|Meglio insieme|Melhor juntos',
    subtitle:
      'Two photos, one picture|Zwei Fotos, ein Bild|Deux photos, une image|Dos fotos, una imagen|Due foto, un’immagine|Duas fotos, uma imagem',
    colours: [
      ['#ffd6d6', '#d8566a'],
      ['#ffe8b8', '#e08a4a'],
      ['#dcd0ff', '#7a5fd0'],
    ],
    templates: Object.fromEntries(
      (
        [
          [
            'beach',
            'Sunset walk|Spaziergang im Abendlicht|Balade au coucher du soleil|Paseo al atardecer|Passeggiata al tramonto|Passeio ao pôr do sol',
            ['ines', 'omar'],
            {},
            { view: { place: 'sea', time: 'sunset', seed: 12 } },
            'by the sea at sunset',
          ],
          [
            'gala',
            'Gala evening|Galaabend|Soirée de gala|Noche de gala|Serata di gala|Noite de gala',
            ['ada', 'kofi'],
            { costume: 'tuxedo', clothes: ['#17181d', '#17181d'] },
            { colours: ['#7a5aa8', '#1f1738'], form: 'plain' },
            'in evening dress and tuxedo suit, gala lights',
          ],
          [
            'crowns',
            'King and queen|König und Königin|Roi et reine|Rey y reina|Re e regina|Rei e rainha',
            ['lena', 'tom'],
            { costume: 'king', clothes: ['#8e1b2e', '#3a1f5c'] },
            { form: 'rays' },
            'as royal king and queen with golden crowns',
          ],
          [
            'space',
            'To the stars|Zu den Sternen|Vers les étoiles|A las estrellas|Verso le stelle|Rumo às estrelas',
            ['yuki', 'dario'],
            { costume: 'astronaut', clothes: ['#eceae4', '#e8792b'] },
            { view: { place: 'space', seed: 12 }, soft: 0.5, colours: ['#b0a8ff', '#3a2f80'] },
            'as astronauts in space suits, planets and stars',
          ],
          [
            'golden',
            'Golden years|Goldene Jahre|Âge d’or|Años dorados|Anni d’oro|Anos dourados',
            ['rosa', 'emil'],
            {},
            { view: { place: 'meadow', time: 'sunset', seed: 3 } },
            'in a flower meadow in golden light',
          ],
          [
            'friends',
            'Best friends|Beste Freunde|Meilleurs amis|Mejores amigos|Migliori amici|Melhores amigos',
            ['nia', 'leo'],
            {},
            { colours: ['#fff0a8', '#f2994a'], form: 'disc' },
            'as best friends laughing together, sunny colours',
          ],
        ] as [string, string, [Name, Name], Changes, Partial<Setting>, string][]
      ).map(([key, name, who, changes, setting, prompt]): [string, Template] => [
        key,
        { name, who, changes, setting, prompt, style: changes.costume ? 'costume' : 'photo' },
      ]),
    ),
  },
}
