/*
 * Holds the avatar templates as data, sorted into shelves, together with the size and folder of
 * their tiles. The lists are written as short lines, which styled and paired turn into Template
 * records when the module loads. promptOf then sets a template's words into a whole sentence, with
 * "this person" or "these two people" by whether a second model is named. Tiles, banners and
 * catalogue all start from these records, so an edit to a prompt changes both the picture that is
 * made and the request that its card carries.
 */
import type { Model } from '../../people'

/**
 * Three to four, as 384 / 512 is 0.75. The catalogue writes this proportion out by itself, as the
 * aspect ratio 0.75 and the output ratio 3:4, so another proportion has to be changed there as
 * well. A mere change of scale, such as 768 by 1024, leaves those values right.
 */
export const size = { width: 384, height: 512 }
/**
 * Must end with a slash, because file names are appended to it directly: the template "pop" on the
 * shelf "painted" is written to packages/funnel_avatars/assets/avatars/painted_pop.webp. The
 * catalogue names the same root for its lists and gives its cards only the last part of the path.
 */
export const root = 'packages/funnel_avatars/assets/avatars/'

/**
 * The number of people in a template decides several things at once: how many photos are sent,
 * whether the sentence speaks of one person or two, what pictureStep is told, and whether the card
 * is filed under face1 or face2. Two is the upper limit, since a third photo would be sent under
 * the same input name as the second and replace it.
 */
export interface Template {
  /**
   * One text in six languages, divided by upright bars and always in the order English, German,
   * French, Spanish, Italian, Portuguese. A word that is the same in several languages is
   * repeated, as in "Comic|Comic|Bande dessinée|Cómic|Fumetto|Quadrinhos", since only its position
   * tells which language a part belongs to.
   */
  name: string
  /** Who shows it: one person, or two for a picture of two photos. */
  who: readonly Model[]
  /** The generator understands every word of it; the tile is made from the same words. */
  prompt: string
  /**
   * The group under which the filters find a tile, and not the manner in which it is painted,
   * which the prompt alone decides. It goes unchanged into the card's facestyle, so its values
   * have to equal those of the chips. Changing it moves a tile to another filter and leaves its
   * picture as it was.
   */
  style: 'photo' | 'art' | 'costume'
}

/**
 * A row of tiles under one heading. Title and subtitle follow the same order of six languages as
 * the names of templates, and go to the catalogue as they stand, without passing through texts
 * there.
 */
interface Shelf {
  title: string
  subtitle: string
  /**
   * A key has to be unique on its own shelf only, as the file name puts the shelf before it:
   * "wizard" stands on two shelves and gives extras_wizard.webp and legends_wizard.webp. A new key
   * means a new file and a new card, and heroes refers to some keys by their text. Keys that are
   * whole numbers, such as 1920, are listed first and in ascending order by JavaScript; the
   * decades are written in that order anyway, but a key of letters among them would move behind
   * them.
   */
  templates: Record<string, Template>
}

/** A style as a line of the lists below. */
type Line = readonly [key: string, name: string, who: Model, prompt: string]

/**
 * Gives a whole shelf one style and wraps its single model in a list, so that later code can treat
 * one person and two alike. The line for "king" with the style costume becomes the entry king with
 * who ["luis"], the prompt "as a king, plain gold studio" and the style costume. Should two lines
 * have the same key, Object.fromEntries keeps the later one without an error, and the earlier tile
 * is missing from both tasks and catalogue.
 */
const styled = (style: Template['style'], lines: readonly Line[]): Record<string, Template> =>
  Object.fromEntries(lines.map(([key, name, who, prompt]) => [key, { name, who: [who], prompt, style }]))

/**
 * Pairs mix photos and art on one shelf, so the style is read from each prompt: "on film, sea at
 * sunset" contains "film" and counts as photo, while "oil painting" doesn't and counts as art. The
 * test looks for these small letters anywhere in the prompt, so rewording one can move its tile to
 * another filter. Costume can't result from it. The tuple of two models makes a line with one
 * person a type error. As in styled, a repeated key keeps its last line.
 */
const paired = (
  lines: readonly (readonly [key: string, name: string, who: readonly [Model, Model], prompt: string])[],
) =>
  Object.fromEntries(
    lines.map(([key, name, who, prompt]): [string, Template] => [
      key,
      { name, who, prompt, style: /film/.test(prompt) ? 'photo' : 'art' },
    ]),
  )

/**
 * The order of shelves and of their lines carries over to the catalogue and the tasks. A prompt is
 * a fragment without a full stop, because promptOf puts it after a colon and adds the stop:
 * "pop-art" becomes "Portrait of this person: pop-art." The type allows any string as a shelf or
 * template key, so the compiler won't notice when a removed or renamed one is still named in
 * heroes; drawHero would then fail only while it runs. The number of people on a shelf also has to
 * fit the banner that draws from it.
 */
export const shelves: Record<string, Shelf> = {
  painted: {
    title:
      'Painted by masters|Von Meisterhand|Peint par des maîtres|Pintado por maestros|Dipinto dai maestri|Pintado por mestres',
    subtitle:
      'Your portrait as a work of art|Dein Porträt als Kunstwerk|Votre portrait en œuvre d’art|Tu retrato como obra de arte|Il tuo ritratto come opera d’arte|Seu retrato como obra de arte',
    templates: styled('art', [
      ['pop', 'Pop art|Pop-Art|Pop art|Arte pop|Pop art|Pop art', 'leyla', 'pop-art'],
      [
        'oil',
        'Oil painting|Ölgemälde|Peinture à l’huile|Pintura al óleo|Pittura a olio|Pintura a óleo',
        'leyla',
        'oil painting',
      ],
      [
        'sketch',
        'Pencil sketch|Bleistiftskizze|Croquis au crayon|Dibujo a lápiz|Schizzo a matita|Desenho a lápis',
        'marco',
        'pencil sketch',
      ],
      ['comic', 'Comic|Comic|Bande dessinée|Cómic|Fumetto|Quadrinhos', 'luis', 'comic'],
      [
        'watercolour',
        'Watercolor|Aquarell|Aquarelle|Acuarela|Acquerello|Aquarela',
        'finn',
        'watercolour, meadow by day',
      ],
      [
        'poster',
        'Concert poster|Konzertplakat|Affiche de concert|Cartel de concierto|Poster da concerto|Pôster de show',
        'zoe',
        'pop-art in pink',
      ],
      [
        'royal',
        'Royal portrait|Königliches Porträt|Portrait royal|Retrato real|Ritratto reale|Retrato real',
        'nora',
        'oil painting with a crown, plain burgundy studio',
      ],
      [
        'noir',
        'Film noir|Film noir|Film noir|Cine negro|Film noir|Filme noir',
        'anjali',
        'black-and-white film, plain grey studio',
      ],
      [
        'neon',
        'Neon night|Neonnacht|Nuit néon|Noche de neón|Notte al neon|Noite neon',
        'samira',
        'neon light, plain black studio',
      ],
      ['pixel', 'Pixel art|Pixelkunst|Pixel art|Píxel art|Pixel art|Pixel art', 'luis', 'pixel, plain blue studio'],
    ]),
  },
  studio: {
    title:
      'Studio portraits|Studioporträts|Portraits studio|Retratos de estudio|Ritratti in studio|Retratos de estúdio',
    subtitle:
      'For work, profiles and applications|Für Beruf, Profil und Bewerbung|Pour le travail, les profils et les candidatures|Para el trabajo, perfiles y solicitudes|Per lavoro, profili e candidature|Para trabalho, perfis e candidaturas',
    templates: styled('photo', [
      [
        'classic',
        'Classic gray|Klassisch grau|Gris classique|Gris clásico|Grigio classico|Cinza clássico',
        'luis',
        'on film, plain grey studio',
      ],
      [
        'sand',
        'Warm sand|Warmer Sand|Sable chaud|Arena cálida|Sabbia calda|Areia quente',
        'nora',
        'on film, soft light, plain beige studio',
      ],
      [
        'blue',
        'Deep blue|Tiefes Blau|Bleu profond|Azul profundo|Blu profondo|Azul profundo',
        'marco',
        'on film, plain navy studio',
      ],
      [
        'glasses',
        'Smart glasses|Kluge Brille|Lunettes chic|Gafas elegantes|Occhiali eleganti|Óculos elegantes',
        'leyla',
        'on film with round glasses, plain olive studio',
      ],
      [
        'contrast',
        'Light and shadow|Licht und Schatten|Ombre et lumière|Luz y sombra|Luce e ombra|Luz e sombra',
        'zoe',
        'black-and-white film, dramatic light, plain black studio',
      ],
      [
        'golden',
        'Golden light|Goldenes Licht|Lumière dorée|Luz dorada|Luce dorata|Luz dourada',
        'finn',
        'on film, golden light, plain brown studio',
      ],
      [
        'candle',
        'By candlelight|Bei Kerzenschein|À la bougie|A la luz de las velas|A lume di candela|À luz de velas',
        'samira',
        'on film, candle light, plain black studio',
      ],
      [
        'moon',
        'Moonlight|Mondlicht|Clair de lune|Luz de luna|Chiaro di luna|Luar',
        'nora',
        'on film, moon light, plain navy studio',
      ],
    ]),
  },
  places: {
    title: 'Around the world|Rund um die Welt|Autour du monde|Por el mundo|Intorno al mondo|Ao redor do mundo',
    subtitle:
      'Travel without packing|Reisen ohne Koffer|Voyagez sans valise|Viaja sin maletas|Viaggia senza valigie|Viaje sem fazer as malas',
    templates: styled('photo', [
      [
        'beach',
        'Island days|Inseltage|Jours d’île|Días de isla|Giorni sull’isola|Dias na ilha',
        'finn',
        'on film with sunglasses, sea by day',
      ],
      [
        'sunset',
        'Evening sea|Abend am Meer|Mer du soir|Mar al atardecer|Mare di sera|Mar ao entardecer',
        'anjali',
        'on film, sea at sunset',
      ],
      ['alps', 'Summit|Gipfel|Au sommet|En la cumbre|In vetta|No topo', 'marco', 'on film, mountains by day'],
      [
        'metropolis',
        'City lights|Lichter der Stadt|Lumières de la ville|Luces de ciudad|Luci della città|Luzes da cidade',
        'zoe',
        'on film, city at night',
      ],
      ['dunes', 'Dunes|Dünen|Dunes|Dunas|Dune|Dunas', 'samira', 'on film, desert at sunset'],
      [
        'meadow',
        'Wild flowers|Wildblumen|Fleurs sauvages|Flores silvestres|Fiori di campo|Flores silvestres',
        'marco',
        'on film, meadow by day',
      ],
      [
        'forest',
        'Deep forest|Tiefer Wald|Forêt profonde|Bosque profundo|Bosco fitto|Floresta densa',
        'luis',
        'on film, misty forest at dawn',
      ],
      [
        'canyon',
        'Red rocks|Rote Felsen|Roches rouges|Rocas rojas|Rocce rosse|Rochas vermelhas',
        'nora',
        'on film, canyon by day',
      ],
      [
        'space',
        'Among the stars|Unter Sternen|Parmi les étoiles|Entre las estrellas|Tra le stelle|Entre as estrelas',
        'leyla',
        'on film, space with stars',
      ],
    ]),
  },
  extras: {
    title: 'Dressed up|Fein gemacht|En tenue|De gala|In ghingheri|Produção',
    subtitle:
      'Crowns, caps and sunglasses|Kronen, Mützen und Sonnenbrillen|Couronnes, bonnets et lunettes de soleil|Coronas, gorros y gafas de sol|Corone, berretti e occhiali da sole|Coroas, gorros e óculos de sol',
    templates: styled('photo', [
      [
        'crown',
        'The crown|Die Krone|La couronne|La corona|La corona|A coroa',
        'zoe',
        'on film with a crown, plain burgundy studio',
      ],
      ['tiara', 'Tiara|Diadem|Diadème|Diadema|Diadema|Tiara', 'leyla', 'on film with a tiara, plain violet studio'],
      [
        'wreath',
        'Flower crown|Blumenkranz|Couronne de fleurs|Corona de flores|Corona di fiori|Coroa de flores',
        'anjali',
        'on film with a wreath, meadow at sunset',
      ],
      [
        'shades',
        'Star for a day|Star für einen Tag|Star d’un jour|Estrella por un día|Star per un giorno|Estrela por um dia',
        'marco',
        'pop-art with sunglasses',
      ],
      [
        'headphones',
        'My music|Meine Musik|Ma musique|Mi música|La mia musica|Minha música',
        'nora',
        'on film with headphones, city at night',
      ],
      [
        'graduate',
        'Graduate|Absolvent|Diplômé|Graduado|Laureato|Formando',
        'luis',
        'on film with a graduation-cap, meadow by day',
      ],
      [
        'wizard',
        'Wizard|Zauberhut|Chapeau de magicien|Sombrero de mago|Cappello da mago|Chapéu de mago',
        'finn',
        'on film with a wizard-hat, forest at night',
      ],
    ]),
  },
  seasons: {
    title: 'Festive season|Festtage|Saison des fêtes|Temporada festiva|Tempo di festa|Clima de festa',
    subtitle:
      'Cards that nobody else sends|Karten, die sonst niemand verschickt|Des cartes que personne d’autre n’envoie|Tarjetas que nadie más envía|Biglietti che nessun altro manda|Cartões que ninguém mais envia',
    templates: styled('photo', [
      [
        'santa',
        'Santa|Weihnachtsmann|Père Noël|Papá Noel|Babbo Natale|Papai Noel',
        'finn',
        'on film with a santa-hat, snow at night',
      ],
      [
        'card',
        'Christmas card|Weihnachtskarte|Carte de Noël|Tarjeta navideña|Cartolina di Natale|Cartão de Natal',
        'zoe',
        'comic with a santa-hat in green',
      ],
      [
        'beanie',
        'First snow|Erster Schnee|Première neige|Primera nieve|Prima neve|Primeira neve',
        'anjali',
        'on film with a beanie, snow by day',
      ],
      [
        'parka',
        'Northern lights|Polarlicht|Aurore boréale|Aurora boreal|Aurora boreale|Aurora boreal',
        'marco',
        'on film, snow at night, aurora',
      ],
      [
        'sparkle',
        'New Year|Silvester|Nouvel An|Año Nuevo|Capodanno|Ano-Novo',
        'nora',
        'on film, stage light, plain indigo studio',
      ],
      [
        'spring',
        'Spring|Frühling|Printemps|Primavera|Primavera|Primavera',
        'samira',
        'watercolour with a wreath, meadow by day',
      ],
    ]),
  },
  eras: {
    title:
      'Through the decades|Durch die Jahrzehnte|À travers les décennies|A través de las décadas|Attraverso i decenni|Através das décadas',
    subtitle:
      'A hundred years of style|Hundert Jahre Stil|Cent ans de style|Cien años de estilo|Cent’anni di stile|Cem anos de estilo',
    templates: styled('photo', [
      ['1920', '1920s|1920er|Années 1920|Años 20|Anni ’20|Anos 20', 'anjali', 'vintage film, plain beige studio'],
      ['1940', '1940s|1940er|Années 1940|Años 40|Anni ’40|Anos 40', 'marco', 'black-and-white film, city at night'],
      ['1950', '1950s|1950er|Années 1950|Años 50|Anni ’50|Anos 50', 'zoe', 'comic with cat-glasses in turquoise'],
      [
        '1970',
        '1970s|1970er|Années 1970|Años 70|Anni ’70|Anos 70',
        'finn',
        'vintage film with sunglasses, plain orange studio',
      ],
      [
        '1980',
        '1980s|1980er|Années 1980|Años 80|Anni ’80|Anos 80',
        'nora',
        'neon light with headphones, plain purple studio',
      ],
      ['1990', '1990s|1990er|Années 1990|Años 90|Anni ’90|Anos 90', 'luis', 'on film with headphones, city by day'],
    ]),
  },
  legends: {
    title:
      'A character like you|Eine Figur wie du|Un personnage comme vous|Un personaje como tú|Un personaggio come te|Um personagem como você',
    subtitle:
      'Step into another story|Tritt in eine andere Geschichte|Entrez dans une autre histoire|Entra en otra historia|Entra in un’altra storia|Entre em outra história',
    templates: styled('costume', [
      ['king', 'King|König|Roi|Rey|Re|Rei', 'luis', 'as a king, plain gold studio'],
      [
        'queen',
        'Her majesty|Ihre Majestät|Sa majesté|Su majestad|Sua maestà|Sua majestade',
        'zoe',
        'as a queen, plain violet studio',
      ],
      ['knight', 'Knight|Ritterin|Chevalière|Caballera|Cavaliera|Cavaleira', 'leyla', 'as a knight, mountains at dawn'],
      ['wizard', 'Wizard|Zauberer|Magicien|Mago|Mago|Mago', 'marco', 'as a wizard, forest at night'],
      [
        'hero',
        'Superhero|Superheld|Super-héros|Superhéroe|Supereroe|Super-herói',
        'nora',
        'as a superhero, city by day',
      ],
      [
        'pirate',
        'Pirate captain|Piratenkapitänin|Capitaine pirate|Capitana pirata|Capitana pirata|Capitã pirata',
        'ella',
        'as a pirate, sea at sunset',
      ],
      ['viking', 'Viking|Wikinger|Viking|Vikingo|Vichingo|Viking', 'finn', 'as a viking, snow by day'],
      [
        'astronaut',
        'Astronaut|Astronautin|Astronaute|Astronauta|Astronauta|Astronauta',
        'anjali',
        'as an astronaut, space with stars',
      ],
    ]),
  },
  pairs: {
    title: 'Better together|Zu zweit|À deux|Mejor juntos|Meglio insieme|Melhor juntos',
    subtitle:
      'Two photos, one picture|Zwei Fotos, ein Bild|Deux photos, une image|Dos fotos, una imagen|Due foto, un’immagine|Duas fotos, uma imagem',
    templates: paired([
      [
        'beach',
        'Sunset walk|Spaziergang im Abendlicht|Balade au coucher du soleil|Paseo al atardecer|Passeggiata al tramonto|Passeio ao pôr do sol',
        ['ella', 'luis'],
        'on film, sea at sunset',
      ],
      [
        'friends',
        'Best friends|Beste Freunde|Meilleurs amis|Mejores amigos|Migliori amici|Melhores amigos',
        ['leyla', 'zoe'],
        'pop-art',
      ],
      [
        'golden',
        'Golden years|Goldene Jahre|Âge d’or|Años dorados|Anni d’oro|Anos dourados',
        ['nora', 'marco'],
        'on film, meadow at sunset',
      ],
      [
        'canvas',
        'On canvas|Auf Leinwand|Sur toile|Sobre lienzo|Su tela|Sobre tela',
        ['samira', 'finn'],
        'oil painting',
      ],
      [
        'comic',
        'Comic heroes|Comichelden|Héros de BD|Héroes de cómic|Eroi dei fumetti|Heróis de quadrinhos',
        ['anjali', 'luis'],
        'comic',
      ],
      [
        'space',
        'To the stars|Zu den Sternen|Vers les étoiles|A las estrellas|Verso le stelle|Rumo às estrelas',
        ['zoe', 'finn'],
        'on film, space with stars',
      ],
    ]),
  },
}

/** What the generator is asked for. */
export const promptOf = ({ who, prompt }: Template): string =>
  `Portrait of ${who[1] ? 'these two people' : 'this person'}: ${prompt}.`
