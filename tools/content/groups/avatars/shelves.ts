import { skullPaint } from '@server/generator/characters/paint'
import type { Changes } from '@server/generator/characters/person'
import type { Look } from '@server/generator/looks/looks'
import type { Name } from '../../cast'
import { lights, type View } from '../../grounds'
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

interface Shelf {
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
        prompt: 'in a navy suit, plain grey studio',
        style: 'photo',
      },
      blazer: {
        name: 'Warm blazer|Warmer Blazer|Blazer chaleureux|Blazer cálido|Blazer caldo|Blazer quente',
        who: ['mei'],
        setting: { form: 'disc' },
        prompt: 'in an orange blazer, plain beige studio',
        style: 'photo',
      },
      turtleneck: {
        name: 'Founder|Gründerin|Fondatrice|Fundadora|Fondatrice|Fundadora',
        who: ['priya'],
        changes: { clothes: ['#17181d', '#fff'] },
        setting: { form: 'arch' },
        prompt: 'in a black sweater, plain grey studio',
        style: 'photo',
      },
      shirt: {
        name: 'Open collar|Offener Kragen|Col ouvert|Cuello abierto|Colletto aperto|Colarinho aberto',
        who: ['raj'],
        setting: { form: 'window' },
        prompt: 'in a blue shirt, plain white studio',
        style: 'photo',
      },
      glasses: {
        name: 'Smart glasses|Kluge Brille|Lunettes chic|Gafas elegantes|Occhiali eleganti|Óculos elegantes',
        who: ['maya'],
        changes: { outfit: 'blazer', clothes: ['#6a3f58', '#f3ede2'], glasses: { shape: 'round', colour: '#1d1a1c' } },
        setting: { form: 'disc' },
        prompt: 'in a burgundy blazer, plain beige studio',
        style: 'photo',
      },
      evening: {
        name: 'Black tie|Abendgarderobe|Tenue de soirée|Gala de etiqueta|Abito da sera|Traje a rigor',
        who: ['kofi'],
        changes: { costume: 'tuxedo', clothes: ['#17181d', '#17181d'] },
        setting: { colours: ['#cfc6d8', '#4d4560'], form: 'window' },
        prompt: 'in a black tuxedo, plain violet studio',
        style: 'photo',
      },
      doctor: {
        name: 'In the clinic|In der Klinik|À la clinique|En la clínica|In clinica|Na clínica',
        who: ['zara'],
        changes: { costume: 'doctor', clothes: ['#5fa8b8', '#fff'] },
        setting: { colours: ['#dff3f2', '#6fb4b8'], form: 'rings' },
        prompt: 'as a doctor in white, plain turquoise studio',
        style: 'photo',
      },
      leather: {
        name: 'Leather and light|Leder und Licht|Cuir et lumière|Cuero y luz|Pelle e luce|Couro e luz',
        who: ['sam'],
        changes: { costume: 'leather', clothes: ['#1d1b1e', '#e9e4da'], glasses: null },
        setting: { colours: ['#ffd7c2', '#c2554f'], form: 'hill' },
        prompt: 'in black leather, plain red studio',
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
        'as a king in burgundy, plain gold studio',
      ),
      queen: costume(
        'Her majesty|Ihre Majestät|Sa majesté|Su majestad|Sua maestà|Sua majestade',
        'ada',
        { costume: 'queen', clothes: ['#27418f', '#d9c2e8'] },
        { form: 'arch' },
        'as a queen in blue, plain violet studio',
      ),
      knight: costume(
        'Knight|Ritterin|Chevalière|Caballera|Cavaliera|Cavaleira',
        'lena',
        { costume: 'knight', clothes: ['#9aa3ad', '#8e1b2e'] },
        { view: { place: 'mountains', time: 'dawn', seed: 4 } },
        'as a knight in armour, mountains at dawn',
      ),
      wizard: costume(
        'Wizard|Zauberer|Magicien|Mago|Mago|Mago',
        'emil',
        { costume: 'wizard', clothes: ['#34308a', '#d9d2f0'], beard: 'long' },
        { view: { place: 'forest', time: 'night', seed: 6 } },
        'as a wizard in indigo, forest at night',
      ),
      hero: costume(
        'Superhero|Superheld|Super-héros|Superhéroe|Supereroe|Super-herói',
        'kofi',
        { costume: 'hero', clothes: ['#1f4fb0', '#c3202f'] },
        { form: 'rays', colours: ['#ffd45c', '#e0502f'] },
        'as a superhero in blue, plain gold studio',
      ),
      pirate: costume(
        'Pirate captain|Piratenkapitänin|Capitaine pirate|Capitana pirata|Capitana pirata|Capitã pirata',
        'maya',
        { costume: 'pirate', clothes: ['#7a1f25', '#fff'] },
        { view: { place: 'sea', time: 'sunset', seed: 3 } },
        'as a pirate captain in red, sea at sunset',
      ),
      viking: costume(
        'Viking|Wikinger|Viking|Vikingo|Vichingo|Viking',
        'viktor',
        { costume: 'viking', clothes: ['#5b4630', '#fff'], beard: 'full' },
        { view: { place: 'snow', time: 'day', seed: 8 } },
        'as a viking in armour, snow by day',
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
        'as an emperor in gold, desert at sunset',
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
        'as an astronaut in white, space with a planet',
      ),
      chef: costume(
        'Head chef|Chefkoch|Chef de cuisine|Chef de cocina|Capocuoco|Chef de cozinha',
        'dario',
        { costume: 'chef', clothes: ['#c3202f', '#fff'] },
        { form: 'disc' },
        'as a chef, plain orange studio',
      ),
      racer: costume(
        'Race driver|Rennfahrerin|Pilote de course|Piloto de carreras|Pilota da corsa|Piloto de corrida',
        'ines',
        { costume: 'racer', clothes: ['#d8262c', '#f4efe6'] },
        { form: 'rays', colours: ['#ffe6e0', '#d8434a'] },
        'as a race driver in red leather, plain white studio',
      ),
      graduate: costume(
        'Graduate|Absolvent|Diplômé|Graduado|Laureato|Formando',
        'tom',
        { costume: 'graduate', clothes: ['#1b2440', '#d9a13c'] },
        { view: { place: 'meadow', time: 'day', seed: 12 } },
        'as a graduate in a navy suit, sunny meadow',
      ),
      cowboy: costume(
        'Ranch rider|Reiterin|Cavalière du ranch|Vaquera|Cowgirl|Vaqueira',
        'lena',
        { costume: 'cowboy', clothes: ['#3f6fa8', '#c3202f'] },
        { view: { place: 'canyon', time: 'sunset', seed: 4 } },
        'as a cowboy in a blue shirt, canyon at sunset',
      ),
      star: costume(
        'On stage|Auf der Bühne|Sur scène|En el escenario|Sul palco|No palco',
        'ada',
        { costume: 'disco', clothes: ['#7c3fc0', '#f0a020'] },
        { form: 'rays', colours: ['#ff9ad0', '#5a2fb0'] },
        'in a violet dress, plain pink studio',
      ),
      explorer: costume(
        'Explorer|Entdecker|Explorateur|Explorador|Esploratore|Explorador',
        'omar',
        {
          outfit: 'shirt',
          clothes: ['#b79a6a', '#f3ede2'],
        },
        { view: { place: 'forest', time: 'day', seed: 10 } },
        'in a khaki shirt, forest by day',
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
            'in a blue dress, oil painting, plain orange studio',
          ],
          [
            'watercolour',
            'Watercolour|Aquarell|Aquarelle|Acuarela|Acquerello|Aquarela',
            'lena',
            'watercolour',
            'in a green sweater, watercolour, plain blue studio',
          ],
          [
            'sketch',
            'Pencil sketch|Bleistiftskizze|Croquis au crayon|Dibujo a lápiz|Schizzo a matita|Desenho a lápis',
            'emil',
            'sketch',
            'in a green sweater, pencil sketch, plain white studio',
          ],
          [
            'comic',
            'Comic|Comic|Bande dessinée|Cómic|Fumetto|Quadrinhos',
            'kofi',
            'comic',
            'in a red sweater, comic, plain orange studio',
          ],
          [
            'anime',
            'Anime|Anime|Anime|Anime|Anime|Anime',
            'yuki',
            'anime',
            'in a white shirt, anime, plain blue studio',
          ],
          [
            'pop',
            'Pop art|Pop-Art|Pop art|Arte pop|Pop art|Pop art',
            'ada',
            'pop',
            'in a pink dress, pop-art, plain orange studio',
          ],
          [
            'pixel',
            'Pixel art|Pixelkunst|Pixel art|Píxel art|Pixel art|Pixel art',
            'sam',
            'pixel',
            'in a violet hoodie, pixel, plain blue studio',
          ],
          [
            'noir',
            'Film noir|Film noir|Film noir|Cine negro|Film noir|Filme noir',
            'omar',
            'noir',
            'in a black suit, noir, plain grey studio',
          ],
          [
            'neon',
            'Neon night|Neonnacht|Nuit néon|Noche de neón|Notte al neon|Noite neon',
            'maya',
            'neon',
            'in a yellow shirt, neon, plain pink studio',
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
          'as Santa in a red sweater, snow by day',
        ),
        air: snow,
      },
      elf: {
        ...costume(
          'Little helper|Kleine Helferin|Petite aide|Pequeña ayudante|Piccola aiutante|Ajudante',
          'nia',
          { costume: 'elf', clothes: ['#2f8a4c', '#f4efe6'] },
          { form: 'arch' },
          'as a magician in green, plain gold studio',
        ),
        air: glow(['#ffe9a8', '#ffd06a']),
      },
      beanie: {
        name: 'First snow|Erster Schnee|Première neige|Primera nieve|Prima neve|Primeira neve',
        who: ['yuki'],
        changes: {
          outfit: 'sweater',
          clothes: ['#c8302a', '#f4efe6'],
        },
        setting: { view: { place: 'snow', time: 'day', seed: 21 } },
        prompt: 'in a red sweater, snow by day',
        style: 'photo',
        air: snow,
      },
      parka: {
        name: 'Northern lights|Polarlicht|Aurore boréale|Aurora boreal|Aurora boreale|Aurora boreal',
        who: ['dario'],
        changes: { costume: 'parka', clothes: ['#2d4a6a', '#c9ab86'] },
        setting: { view: { place: 'snow', time: 'night', seed: 9 }, colours: ['#b8f0dc', '#2f4f8a'] },
        prompt: 'in a blue hoodie, snow at night, aurora',
        style: 'photo',
      },
      sparkle: {
        name: 'New Year|Silvester|Nouvel An|Año Nuevo|Capodanno|Ano-Novo',
        who: ['mei'],
        changes: { costume: 'gown', clothes: ['#c9a03c', '#f4efe6'] },
        setting: { colours: ['#5a4a8a', '#17122e'], form: 'plain' },
        prompt: 'in a gold dress, plain indigo studio',
        style: 'photo',
        air: glow(['#ffd98a', '#fff3d0', '#ff9ad0']),
      },
      witch: costume(
        'Witching hour|Hexenstunde|L’heure des sorcières|La hora bruja|L’ora delle streghe|Hora das bruxas',
        'priya',
        { costume: 'witch', clothes: ['#2b2138', '#e8792b'] },
        { colours: ['#ffab50', '#4a1f63'], form: 'disc' },
        'as a witch in black, plain orange studio',
      ),
      vampire: costume(
        'Count of the night|Graf der Nacht|Comte de la nuit|Conde de la noche|Conte della notte|Conde da noite',
        'viktor',
        { costume: 'vampire', clothes: ['#17151c', '#8e1424'], skin: '#e8dcd8', beard: null },
        { colours: ['#d05a6a', '#240c22'], form: 'disc' },
        'as a vampire in a black suit, plain burgundy studio',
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
        'with a skull face in a black sweater, plain gold studio',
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
          'in a black dress, vintage, plain beige studio',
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
        prompt: 'in a brown suit, noir, plain grey studio',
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
        prompt: 'in a red dress, plain turquoise studio',
        style: 'photo',
      },
      '1970': costume(
        '1970s|1970er|Années 1970|Años 70|Anni ’70|Anos 70',
        'ada',
        { costume: 'disco', clothes: ['#d0603a', '#f0b040'], glasses: { shape: 'shades', colour: '#5a2d1a' } },
        { form: 'rings', colours: ['#ffd06a', '#b8502f'] },
        'in an orange shirt, plain gold studio',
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
        prompt: 'in a turquoise hoodie, plain pink studio',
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
        prompt: 'in a blue shirt, city by day',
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
        'in a red kimono, plain pink studio',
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
            'in a teal shirt, tropical beach by day',
          ],
          [
            'alps',
            'Summit|Gipfel|Au sommet|En la cumbre|In vetta|No topo',
            'tom',
            {
              outfit: 'sweater',
              clothes: ['#e4573d', '#fff'],
            },
            { place: 'mountains', time: 'day', seed: 17 },
            'in a red sweater, mountains by day',
          ],
          [
            'metropolis',
            'City lights|Lichter der Stadt|Lumières de la ville|Luces de ciudad|Luci della città|Luzes da cidade',
            'mei',
            { costume: 'leather', clothes: ['#1d1b1e', '#e9e4da'] },
            { place: 'city', time: 'night', seed: 10 },
            'in black leather, city at night',
          ],
          [
            'dunes',
            'Dunes|Dünen|Dunes|Dunas|Dune|Dunas',
            'zara',
            { clothes: ['#c98a4a', '#fff'], headwear: { kind: 'headscarf', colours: ['#e8d2b0', '#fff'] } },
            { place: 'desert', time: 'sunset', seed: 12 },
            'in a beige sweater, desert at sunset',
          ],
          [
            'meadow',
            'Wild flowers|Wildblumen|Fleurs sauvages|Flores silvestres|Fiori di campo|Flores silvestres',
            'lena',
            {
              outfit: 'straps',
              clothes: ['#f4efe6', '#fff'],
            },
            { place: 'meadow', time: 'day', seed: 14 },
            'in a white dress, meadow by day',
          ],
          [
            'forest',
            'Deep forest|Tiefer Wald|Forêt profonde|Bosque profundo|Bosco fitto|Floresta densa',
            'kofi',
            { outfit: 'hoodie', clothes: ['#c99a3c', '#fff'] },
            { place: 'forest', time: 'dawn', weather: 'fog', seed: 15 },
            'in a yellow hoodie, misty forest at dawn',
          ],
          [
            'canyon',
            'Red rocks|Rote Felsen|Roches rouges|Rocas rojas|Rocce rosse|Rochas vermelhas',
            'omar',
            { outfit: 'denim', clothes: ['#6a7f9a', '#f3ede2'] },
            { place: 'canyon', time: 'day', seed: 16 },
            'in a blue shirt, canyon by day',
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
            'in shirts, sea at sunset',
          ],
          [
            'gala',
            'Gala evening|Galaabend|Soirée de gala|Noche de gala|Serata di gala|Noite de gala',
            ['ada', 'kofi'],
            { costume: 'tuxedo', clothes: ['#17181d', '#17181d'] },
            { colours: ['#7a5aa8', '#1f1738'], form: 'plain' },
            'in black tuxedos, plain violet studio',
          ],
          [
            'crowns',
            'King and queen|König und Königin|Roi et reine|Rey y reina|Re e regina|Rei e rainha',
            ['lena', 'tom'],
            { costume: 'king', clothes: ['#8e1b2e', '#3a1f5c'] },
            { form: 'rays' },
            'as king and queen in burgundy, plain gold studio',
          ],
          [
            'space',
            'To the stars|Zu den Sternen|Vers les étoiles|A las estrellas|Verso le stelle|Rumo às estrelas',
            ['yuki', 'dario'],
            { costume: 'astronaut', clothes: ['#eceae4', '#e8792b'] },
            { view: { place: 'space', seed: 12 }, soft: 0.5, colours: ['#b0a8ff', '#3a2f80'] },
            'as astronauts in white, space with a planet',
          ],
          [
            'golden',
            'Golden years|Goldene Jahre|Âge d’or|Años dorados|Anni d’oro|Anos dourados',
            ['rosa', 'emil'],
            {},
            { view: { place: 'meadow', time: 'sunset', seed: 3 } },
            'in green sweaters, meadow at sunset',
          ],
          [
            'friends',
            'Best friends|Beste Freunde|Meilleurs amis|Mejores amigos|Migliori amici|Melhores amigos',
            ['nia', 'leo'],
            {},
            { colours: ['#fff0a8', '#f2994a'], form: 'disc' },
            'in yellow shirts, plain orange studio',
          ],
        ] as [string, string, [Name, Name], Changes, Partial<Setting>, string][]
      ).map(([key, name, who, changes, setting, prompt]): [string, Template] => [
        key,
        { name, who, changes, setting, prompt, style: changes.costume ? 'costume' : 'photo' },
      ]),
    ),
  },
}
