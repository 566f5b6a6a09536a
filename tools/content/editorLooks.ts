/*
 * Lists the choices for glasses, hair, beards, clothes, skies and light as plain data in three
 * levels: a tool's table holds shelves, a shelf holds looks, and a look pairs a label for people
 * with a phrase for the generator. `look` builds the innermost records while the module loads, and
 * nothing changes them afterwards. Label and phrase are independent of each other, so one can be
 * reworded without the other. Both imports are of types only and vanish when compiled, so reading
 * these tables runs neither `people` nor `samples`.
 */
import type { Model, Pose } from './people'
import type { SampleName } from './samples'

/** A look of the editor's AI tools: its name, the English words for the generator, and who shows it. */
export interface Look {
  /**
   * One string for six languages, parted by bars in a fixed order: English, German, French,
   * Spanish, Italian, Portuguese. In 'Red|Rot|Rouge|Rojo|Rosso|Vermelho' the part at index 3 is
   * the Spanish 'Rojo'. Two haircuts, 'Long bob' and 'Shoulder length', have English alone, so
   * whoever splits a name must cope with a single part. A translation agrees with the thing it
   * describes: red clothes are 'Rojo', red light is 'Roja'. Copying a name from one table to
   * another can therefore get the grammar wrong.
   */
  readonly name: string
  /**
   * A bare phrase such as 'round black glasses', not an instruction: it has no verb that says what
   * to do with the photo, so that has to come from whoever uses it. It is English whatever
   * language the label is shown in, and keeps its own spelling: the label 'Gray goatee' goes with
   * 'grey goatee', 'Mustache' with 'moustache'.
   */
  readonly prompt: string
  /**
   * The same type that `photoFile` takes in `edited.ts` to get at a person's photo, so a look can
   * only name somebody who fits `Model`. It belongs to the example, not to the wish: the prompts
   * never mention the person, and another one can be put here without rewording them.
   */
  readonly who: Model
  /**
   * Left out by nearly all looks; only `bob` and `shoulder` set it, both to 'outdoors'. Test the
   * value and not whether the key is there, since `look` writes the key even when it has nothing
   * to put in it.
   */
  readonly pose?: Pose
}

/**
 * A titled group of looks within one tool. Its looks need not share a person or a pose, as those
 * are chosen look by look, whereas `sample` holds for the whole shelf.
 */
export interface Shelf {
  /**
   * Built like a look's name, with the same six languages in the same order. Here all six are
   * filled in throughout, so a new shelf needs all of them to match the rest.
   */
  readonly title: string
  /** Where another part of a person shows these looks than the others of their tool. */
  readonly sample?: SampleName
  /**
   * Keys are identifiers and not wording: `teal` among the clothes is labelled 'Turquoise' and
   * asks for 'turquoise clothes'. Within one tool no key occurs on two shelves, but tools do share
   * keys, `teal` being found under hair, clothes and skies. Whatever is stored by key therefore
   * needs the tool as well, or one tool's entry would replace another's. Keys that aren't whole
   * numbers are walked in the order written, so moving an entry moves it for everyone who lists
   * them; a key like '7' would jump to the front.
   */
  readonly looks: { readonly [file: string]: Look }
}

/**
 * A table annotated with this type forgets which shelves it has: to the compiler any string is a
 * possible key. A misspelt one, as in `hairs['colour']`, isn't reported as unknown and gives
 * undefined at run time. In return, code that walks the shelves can treat all the tools alike.
 */
export type Looks = { readonly [shelf: string]: Shelf }

/**
 * Name and prompt are both strings, so the compiler won't notice if they are swapped; the one with
 * the bars comes first. This has to stay above the tables, because they call it while the module
 * loads and a `const` can't be used before its line has run. Without a pose the result still has a
 * `pose` key, holding undefined.
 */
const look = (name: string, prompt: string, who: Model, pose?: Pose): Look => ({ name, prompt, who, pose })

/**
 * No person appears twice on the same shelf here, so neighbouring examples differ in more than the
 * glasses. The prompts name the kind of eyewear in full, 'glasses', 'sunglasses' or 'ski goggles',
 * since the shelf's title isn't part of them: 'square black' alone would fit both `blackSquare`
 * and `classicSun`.
 */
export const glasses: Looks = {
  everyday: {
    title: 'Everyday|Alltag|Au quotidien|Diario|Ogni giorno|Dia a dia',
    looks: {
      goldRound: look(
        'Gold wire|Golddraht|Fil d’or|Dorado fino|Filo d’oro|Fio dourado',
        'thin round gold wire glasses',
        'anjali',
      ),
      blackSquare: look('Black (glasses)|Schwarz|Noir|Negro|Nero|Preto', 'square black glasses', 'luis'),
      tortoise: look('Tortoise|Schildpatt|Écaille|Carey|Tartaruga|Tartaruga', 'square brown tortoise glasses', 'ella'),
      blackRound: look('Black round|Schwarz, rund|Rond noir|Redondo|Tondo nero|Redondo', 'round black glasses', 'finn'),
      redCat: look('Red cat eye|Rote Katze|Papillon rouge|Gato rojo|Gatto rosso|Gatinho', 'red cat-eye glasses', 'zoe'),
      blueSquare: look('Blue (glasses)|Blau|Bleu|Azul|Blu|Azul', 'square blue glasses', 'marco'),
      silverRound: look('Silver (glasses)|Silber|Argent|Plata|Argento|Prata', 'round silver glasses', 'nora'),
      greenSquare: look('Olive|Oliv|Olive|Oliva|Oliva|Oliva', 'square olive glasses', 'samira'),
    },
  },
  sun: {
    title: 'Sunglasses|Sonne|Soleil|De sol|Da sole|De sol',
    looks: {
      pilot: look('Pilot|Pilot|Aviateur|Aviador|Aviatore|Aviador', 'gold aviator sunglasses', 'finn'),
      greenPilot: look(
        'Green pilot|Pilot, grün|Aviateur vert|Aviador verde|Aviatore verde|Aviador verde',
        'silver aviator sunglasses with green lenses',
        'leyla',
      ),
      classicSun: look('Classic|Klassisch|Classique|Clásico|Classico|Clássico', 'square black sunglasses', 'luis'),
      blueRound: look(
        'Round, blue|Rund, blau|Rond bleu|Redondo azul|Tondo blu|Redondo azul',
        'round gold sunglasses with blue lenses',
        'samira',
      ),
      whiteCat: look(
        'White diva|Weiße Diva|Diva blanche|Diva blanca|Diva bianca|Diva branca',
        'white cat-eye sunglasses',
        'nora',
      ),
      brownSquare: look('Brown (glasses)|Braun|Brun|Marrón|Marrone|Marrom', 'square brown sunglasses', 'marco'),
    },
  },
  fun: {
    title: 'Sport and party|Sport und Party|Sport et fête|Deporte y fiesta|Sport e festa|Esporte e festa',
    looks: {
      redHeart: look('Red heart|Rotes Herz|Cœur rouge|Corazón rojo|Cuore rosso|Coração', 'red heart sunglasses', 'zoe'),
      pinkHeart: look(
        'Pink heart|Rosa Herz|Cœur rose|Corazón rosa|Cuore rosa|Coração rosa',
        'pink heart sunglasses with purple lenses',
        'ella',
      ),
      whiteSport: look(
        'White sport|Sport, weiß|Sport blanc|Deportivo|Sport bianco|Esportivo',
        'white sport sunglasses with orange lenses',
        'luis',
      ),
      skiGoggles: look('Ski|Ski|Ski|Esquí|Sci|Esqui', 'blue ski goggles with yellow lenses', 'anjali'),
    },
  },
}

/**
 * Colour, cut and shape are separate wishes: the prompts for colour say nothing of length, and
 * those for a cut nothing of colour. The two-tone ones name the base first and then the ends, as
 * in 'brown hair with blonde ends, ombre'. `cut` is the only shelf in all the tables with a
 * `sample` of its own; `shape` has none, though it too is about form and not colour.
 */
export const hairs: Looks = {
  natural: {
    title: 'Natural|Natürlich|Naturel|Natural|Naturale|Natural',
    looks: {
      black: look('Black|Schwarz|Noir|Negro|Nero|Preto', 'black hair', 'finn'),
      brown: look('Brown|Braun|Brun|Castaño|Castano|Castanho', 'brown hair', 'zoe'),
      auburn: look('Auburn|Rotbraun|Auburn|Caoba|Ramato|Acaju', 'auburn hair', 'ella'),
      ginger: look('Ginger|Rotblond|Roux|Pelirrojo|Rosso|Ruivo', 'ginger hair', 'luis'),
      blonde: look('Blonde|Blond|Blond|Rubio|Biondo|Loiro', 'blonde hair', 'leyla'),
      honey: look('Honey|Honig|Miel|Miel|Miele|Mel', 'honey hair', 'samira'),
      silver: look('Silver|Silber|Argent|Plata|Argento|Prata', 'silver hair', 'finn'),
    },
  },
  bold: {
    title: 'Bold|Mutig|Audacieux|Atrevido|Audace|Ousado',
    looks: {
      pink: look('Pink|Rosa|Rose|Rosa|Rosa|Rosa', 'pink hair', 'samira'),
      purple: look('Purple|Lila|Violet|Morado|Viola|Roxo', 'purple hair', 'leyla'),
      blue: look('Blue|Blau|Bleu|Azul|Blu|Azul', 'blue hair', 'nora'),
      teal: look('Teal|Petrol|Canard|Turquesa|Ottanio|Turquesa', 'teal hair', 'finn'),
      burgundy: look('Burgundy|Weinrot|Bordeaux|Burdeos|Bordeaux|Vinho', 'burgundy hair', 'samira'),
      green: look('Green|Grün|Vert|Verde|Verde|Verde', 'green hair', 'luis'),
    },
  },
  twoTones: {
    title: 'Two tones|Zwei Töne|Deux tons|Dos tonos|Due toni|Dois tons',
    looks: {
      blondeEnds: look(
        'Blonde ends|Blonde Spitzen|Bouts blonds|Puntas rubias|Punte bionde|Pontas loiras',
        'brown hair with blonde ends, ombre',
        'zoe',
      ),
      blueEnds: look(
        'Blue ends|Blaue Spitzen|Bouts bleus|Puntas azules|Punte blu|Pontas azuis',
        'black hair with blue ends, ombre',
        'samira',
      ),
      pinkEnds: look(
        'Pink ends|Rosa Spitzen|Bouts roses|Puntas rosas|Punte rosa|Pontas rosa',
        'blonde hair with pink ends, ombre',
        'finn',
      ),
    },
  },
  cut: {
    title: 'Haircut|Schnitt|Coupe|Corte|Taglio|Corte',
    sample: 'haircut',
    looks: {
      bob: look('Bob|Bob|Carré|Bob|Caschetto|Chanel', 'bob haircut', 'finn', 'outdoors'),
      longBob: look('Long bob', 'long bob haircut', 'zoe'),
      shoulder: look('Shoulder length', 'shoulder-length haircut', 'finn', 'outdoors'),
    },
  },
  shape: {
    title: 'Shape|Form|Forme|Forma|Forma|Forma',
    looks: {
      waves: look('Waves|Wellen|Ondulations|Ondas|Onde|Ondas', 'wavy hair', 'finn'),
      volume: look('Volume|Volumen|Volume|Volumen|Volume|Volume', 'hair with more volume', 'zoe'),
    },
  },
}

/**
 * Just two people show these, taking turns along each shelf, so two examples side by side never
 * have the same face; a look inserted in the middle breaks that turn. `shaved` is the odd one out,
 * asking for no beard at all, so a sentence put around these prompts has to suit 'clean-shaven' as
 * well as 'goatee'. `full` is both a shelf and a look on it.
 */
export const beards: Looks = {
  short: {
    title: 'Short|Kurz|Courte|Corta|Corta|Curta',
    looks: {
      shaved: look('Clean-shaven|Rasiert|Rasé de près|Afeitado|Rasato|Barbeado', 'clean-shaven', 'finn'),
      stubble: look('Stubble|Dreitagebart|Trois jours|Tres días|Tre giorni|Por fazer', 'three-day stubble', 'luis'),
      moustache: look('Mustache|Schnurrbart|Moustache|Bigote|Baffi|Bigode', 'moustache', 'finn'),
      handlebar: look('Handlebar|Zwirbelbart|Guidon|Imperial|A manubrio|Imperial', 'handlebar moustache', 'luis'),
      goatee: look('Goatee|Kinnbart|Bouc|Perilla|Pizzetto|Cavanhaque', 'goatee', 'finn'),
      greyGoatee: look(
        'Gray goatee|Kinnbart grau|Bouc gris|Perilla gris|Pizzetto grigio|Grisalho',
        'grey goatee',
        'luis',
      ),
    },
  },
  full: {
    title: 'Full (beard)|Voll|Pleine|Poblada|Piena|Cheia',
    looks: {
      full: look('Full (beard)|Vollbart|Barbe pleine|Completa|Piena|Cheia', 'trimmed full beard', 'luis'),
      fullBlack: look('Black (beard)|Schwarz|Noire|Negra|Nera|Preta', 'full black beard', 'finn'),
      fullBrown: look('Brown (beard)|Braun|Brune|Castaña|Castana|Castanha', 'full brown beard', 'luis'),
      fullGinger: look('Ginger (beard)|Rot|Rousse|Pelirroja|Rossa|Ruiva', 'full ginger beard', 'finn'),
      fullBlonde: look('Blonde (beard)|Blond|Blonde|Rubia|Bionda|Loira', 'full blonde beard', 'luis'),
      fullSilver: look('Silver (beard)|Silber|Argentée|Plateada|Argento|Prateada', 'full silver beard', 'finn'),
    },
  },
  long: {
    title: 'Long|Lang|Longue|Larga|Lunga|Longa',
    looks: {
      viking: look('Viking|Wikinger|Viking|Vikingo|Vichingo|Viking', 'long viking beard', 'finn'),
      gingerViking: look(
        'Red viking|Rotbart|Viking roux|Vikingo rojo|Vichingo rosso|Viking ruivo',
        'long ginger viking beard',
        'luis',
      ),
      wizard: look('Wizard|Zauberer|Sorcier|Mago|Mago|Mago', 'long white wizard beard', 'finn'),
      blueBeard: look('Blue (beard)|Blau|Bleue|Azul|Blu|Azul', 'long blue beard', 'luis'),
    },
  },
}

/** Clothes keep their cut: a look names colour, cloth and pattern, never a garment that the photo may not show. */
export const dresses: Looks = {
  colours: {
    title: 'Colors|Farben|Couleurs|Colores|Colori|Cores',
    looks: {
      white: look('White|Weiß|Blanc|Blanco|Bianco|Branco', 'white clothes', 'luis'),
      black: look('Black|Schwarz|Noir|Negro|Nero|Preto', 'black clothes', 'ella'),
      navy: look('Navy|Marineblau|Bleu marine|Azul marino|Blu navy|Azul-marinho', 'navy clothes', 'anjali'),
      red: look('Red|Rot|Rouge|Rojo|Rosso|Vermelho', 'red clothes', 'samira'),
      emerald: look('Emerald|Smaragd|Émeraude|Esmeralda|Smeraldo|Esmeralda', 'emerald clothes', 'marco'),
      pink: look('Pink|Rosa|Rose|Rosa|Rosa|Rosa', 'pink clothes', 'leyla'),
      yellow: look('Yellow|Gelb|Jaune|Amarillo|Giallo|Amarelo', 'yellow clothes', 'finn'),
      teal: look('Turquoise|Türkis|Turquoise|Turquesa|Turchese|Turquesa', 'turquoise clothes', 'ella'),
      burgundy: look('Burgundy|Weinrot|Bordeaux|Burdeos|Bordeaux|Vinho', 'burgundy clothes', 'luis'),
    },
  },
  cloth: {
    title: 'Cloth|Stoffe|Matières|Telas|Tessuti|Tecidos',
    looks: {
      denim: look('Denim|Jeans|Denim|Vaquero|Denim|Jeans', 'blue denim', 'marco'),
      knit: look('Knit|Strick|Tricot|Punto|Maglia|Tricô', 'burgundy knitted wool', 'anjali'),
      sequins: look('Sequins|Pailletten|Paillettes|Lentejuelas|Paillettes|Paetês', 'gold sequins', 'leyla'),
    },
  },
  patterns: {
    title: 'Patterns|Muster|Motifs|Estampados|Fantasie|Estampas',
    looks: {
      stripes: look('Stripes|Streifen|Rayures|Rayas|Righe|Listras', 'white and navy striped clothes', 'finn'),
      checks: look('Checks|Karo|Carreaux|Cuadros|Quadri|Xadrez', 'red and black checked clothes', 'marco'),
      dots: look('Dots|Punkte|Pois|Lunares|Pois|Bolinhas', 'navy and white dotted clothes', 'leyla'),
      flowers: look('Flowers|Blumen|Fleurs|Flores|Fiori|Flores', 'pink and burgundy floral clothes', 'anjali'),
      leopard: look('Leopard|Leopard|Léopard|Leopardo|Leopardo|Onça', 'beige and brown leopard clothes', 'samira'),
      camouflage: look(
        'Camouflage|Tarnmuster|Camouflage|Camuflaje|Mimetico|Camuflagem',
        'olive and brown camouflage clothes',
        'luis',
      ),
    },
  },
}

/**
 * Each shelf keeps to one person, so that along a row only the sky changes; a new look should take
 * the person of its shelf. Many prompts give the hour as well as the colour: `clear` and `teal`
 * are both 'at noon' and differ in a single word, blue or turquoise.
 */
export const skies: Looks = {
  day: {
    title: 'Day|Tag|Jour|Día|Giorno|Dia',
    looks: {
      clear: look(
        'Blue sky|Blauer Himmel|Ciel bleu|Cielo azul|Cielo sereno|Céu azul',
        'clear blue sky at noon',
        'leyla',
      ),
      clouds: look(
        'White clouds|Weiße Wolken|Nuages blancs|Nubes blancas|Nubi bianche|Nuvens',
        'white clouds on a summer day',
        'leyla',
      ),
      dawn: look('Sunrise|Morgenrot|Aube|Amanecer|Alba|Amanhecer', 'soft sky at sunrise', 'leyla'),
      teal: look('Turquoise|Türkis|Turquoise|Turquesa|Turchese|Turquesa', 'clear turquoise sky at noon', 'leyla'),
    },
  },
  evening: {
    title: 'Evening|Abend|Soir|Tarde|Sera|Tarde',
    looks: {
      sunset: look('Sunset|Abendsonne|Couchant|Atardecer|Tramonto|Pôr do sol', 'golden sunset', 'finn'),
      red: look('Red evening|Abendrot|Soir rouge|Tarde roja|Sera rossa|Arrebol', 'red sunset', 'finn'),
      pink: look(
        'Pink clouds|Rosa Wolken|Nuages roses|Nubes rosas|Nuvole rosa|Nuvens rosa',
        'pink cloudy sunset',
        'finn',
      ),
      dusk: look('Dusk|Dämmerung|Crépuscule|Crepúsculo|Crepuscolo|Crepúsculo', 'dusk, blue hour', 'finn'),
      purple: look('Purple dusk|Lila Abend|Soir violet|Cielo lila|Sera viola|Anoitecer roxo', 'purple dusk', 'finn'),
    },
  },
  night: {
    title: 'Night|Nacht|Nuit|Noche|Notte|Noite',
    looks: {
      stars: look('Stars|Sterne|Étoiles|Estrellas|Stelle|Estrelas', 'starry night', 'zoe'),
      aurora: look(
        'Northern lights (sky)|Nordlicht|Aurores|Aurora boreal|Aurora|Aurora boreal',
        'aurora at night',
        'zoe',
      ),
      moonlit: look(
        'Cloudy night|Wolkennacht|Nuit nuageuse|Luna y nubes|Notte velata|Noite nublada',
        'cloudy night in moonlight',
        'zoe',
      ),
    },
  },
  weather: {
    title: 'Weather|Wetter|Météo|Tiempo|Meteo|Clima',
    looks: {
      dramatic: look('Dramatic|Dramatisch|Dramatique|Dramático|Drammatico|Dramático', 'dramatic overcast sky', 'luis'),
      storm: look('Storm|Gewitter|Orage|Tormenta|Tempesta|Tempestade', 'stormy sky', 'luis'),
      fog: look('Fog|Nebel|Brouillard|Niebla|Nebbia|Neblina', 'foggy morning', 'luis'),
      snow: look(
        'Snow clouds|Schneewolken|Ciel de neige|Nevada|Nuvole di neve|Céu de neve',
        'snowing winter sky',
        'luis',
      ),
      rain: look('Rain|Regen|Pluie|Lluvia|Pioggia|Chuva', 'rainy evening', 'luis'),
    },
  },
}

/**
 * Here the person changes with every look of a shelf, the opposite of the skies. The prompts
 * describe the light or its source, such as 'light through blinds', and not a place to move the
 * person to. `studio` names both a shelf and its first look, so that look is found at
 * `lights.studio.looks.studio`.
 */
export const lights: Looks = {
  studio: {
    title: 'Studio|Studio|Studio|Estudio|Studio|Estúdio',
    looks: {
      studio: look('Studio|Studio|Studio|Estudio|Studio|Estúdio', 'professional studio light', 'anjali'),
      soft: look('Soft|Weich|Doux|Suave|Morbida|Suave', 'soft diffused light', 'zoe'),
      drama: look('Dramatic|Dramatisch|Dramatique|Dramática|Drammatica|Dramática', 'dramatic side light', 'luis'),
      red: look('Red|Rot|Rouge|Roja|Rossa|Vermelha', 'red studio light', 'ella'),
      blue: look('Blue|Blau|Bleu|Azul|Blu|Azul', 'blue studio light', 'leyla'),
      twoLamps: look(
        'Orange and blue|Orange-Blau|Orange-bleu|Naranja y azul|Arancio e blu|Laranja e azul',
        'orange and blue studio light',
        'nora',
      ),
    },
  },
  outdoors: {
    title: 'Outdoors|Draußen|Dehors|Al aire libre|All’aperto|Ao ar livre',
    looks: {
      golden: look(
        'Golden hour|Abendgold|Heure dorée|Hora dorada|Ora d’oro|Hora dourada',
        'golden sunset light',
        'samira',
      ),
      leaves: look(
        'Under leaves|Unter Blättern|Feuillage|Bajo las hojas|Sotto le foglie|Sob as folhas',
        'dappled light through leaves',
        'leyla',
      ),
      moon: look('Moonlight|Mondlicht|Clair de lune|Luz de luna|Chiaro di luna|Luar', 'moonlight', 'zoe'),
      fire: look('Campfire|Lagerfeuer|Feu de camp|Hoguera|Falò|Fogueira', 'light of a campfire', 'luis'),
    },
  },
  indoors: {
    title: 'Indoors|Drinnen|Dedans|En casa|In casa|Em casa',
    looks: {
      window: look('Window|Fenster|Fenêtre|Ventana|Finestra|Janela', 'light through a window', 'ella'),
      blinds: look('Blinds|Jalousie|Persiennes|Persianas|Veneziane|Persianas', 'light through blinds', 'marco'),
      candle: look('Candle|Kerze|Bougie|Vela|Candela|Vela', 'candlelight', 'samira'),
    },
  },
  party: {
    title: 'Party|Party|Fête|Fiesta|Festa|Festa',
    looks: {
      neon: look('Neon|Neon|Néon|Neón|Neon|Neon', 'pink and blue neon light', 'nora'),
      stage: look('Stage|Bühne|Scène|Escenario|Palco|Palco', 'concert spotlight', 'ella'),
      rainbow: look('Rainbow|Regenbogen|Arc-en-ciel|Arcoíris|Arcobaleno|Arco-íris', 'rainbow prism light', 'leyla'),
    },
  },
}
