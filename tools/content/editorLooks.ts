import type { Name } from './cast'

/** A look of the editor's AI tools: its name, the English words for the generator, and who shows it. */
export interface Look {
  readonly name: string
  readonly prompt: string
  readonly who: Name
}

export interface Shelf {
  readonly title: string
  readonly looks: { readonly [file: string]: Look }
}

export type Looks = { readonly [shelf: string]: Shelf }

const look = (name: string, prompt: string, who: Name): Look => ({ name, prompt, who })

export const glasses: Looks = {
  everyday: {
    title: 'Everyday|Alltag|Au quotidien|Diario|Ogni giorno|Dia a dia',
    looks: {
      goldRound: look(
        'Gold wire|Golddraht|Fil d’or|Dorado fino|Filo d’oro|Fio dourado',
        'thin round gold wire glasses',
        'ines',
      ),
      blackSquare: look('Black (glasses)|Schwarz|Noir|Negro|Nero|Preto', 'square black glasses', 'tom'),
      tortoise: look('Tortoise|Schildpatt|Écaille|Carey|Tartaruga|Tartaruga', 'square brown tortoise glasses', 'lena'),
      blackRound: look('Black round|Schwarz, rund|Rond noir|Redondo|Tondo nero|Redondo', 'round black glasses', 'kofi'),
      redCat: look(
        'Red cat eye|Rote Katze|Papillon rouge|Gato rojo|Gatto rosso|Gatinho',
        'red cat-eye glasses',
        'maya',
      ),
      blueSquare: look('Blue (glasses)|Blau|Bleu|Azul|Blu|Azul', 'square blue glasses', 'dario'),
      silverRound: look('Silver (glasses)|Silber|Argent|Plata|Argento|Prata', 'round silver glasses', 'mei'),
      greenSquare: look('Olive|Oliv|Olive|Oliva|Oliva|Oliva', 'square olive glasses', 'priya'),
    },
  },
  sun: {
    title: 'Sunglasses|Sonne|Soleil|De sol|Da sole|De sol',
    looks: {
      pilot: look('Pilot|Pilot|Aviateur|Aviador|Aviatore|Aviador', 'gold aviator sunglasses', 'tom'),
      greenPilot: look(
        'Green pilot|Pilot, grün|Aviateur vert|Aviador verde|Aviatore verde|Aviador verde',
        'silver aviator sunglasses with green lenses',
        'omar',
      ),
      classicSun: look('Classic|Klassisch|Classique|Clásico|Classico|Clássico', 'square black sunglasses', 'ines'),
      blueRound: look(
        'Round, blue|Rund, blau|Rond bleu|Redondo azul|Tondo blu|Redondo azul',
        'round gold sunglasses with blue lenses',
        'dario',
      ),
      whiteCat: look(
        'White diva|Weiße Diva|Diva blanche|Diva blanca|Diva bianca|Diva branca',
        'white cat-eye sunglasses',
        'ada',
      ),
      brownSquare: look('Brown (glasses)|Braun|Brun|Marrón|Marrone|Marrom', 'square brown sunglasses', 'viktor'),
    },
  },
  fun: {
    title: 'Sport and party|Sport und Party|Sport et fête|Deporte y fiesta|Sport e festa|Esporte e festa',
    looks: {
      redHeart: look(
        'Red heart|Rotes Herz|Cœur rouge|Corazón rojo|Cuore rosso|Coração',
        'red heart sunglasses',
        'yuki',
      ),
      pinkHeart: look(
        'Pink heart|Rosa Herz|Cœur rose|Corazón rosa|Cuore rosa|Coração rosa',
        'pink heart sunglasses with purple lenses',
        'sam',
      ),
      whiteSport: look(
        'White sport|Sport, weiß|Sport blanc|Deportivo|Sport bianco|Esportivo',
        'white sport sunglasses with orange lenses',
        'viktor',
      ),
      skiGoggles: look('Ski|Ski|Ski|Esquí|Sci|Esqui', 'blue ski goggles with yellow lenses', 'lena'),
    },
  },
}

export const hairs: Looks = {
  natural: {
    title: 'Natural|Natürlich|Naturel|Natural|Naturale|Natural',
    looks: {
      black: look('Black|Schwarz|Noir|Negro|Nero|Preto', 'black hair', 'lena'),
      brown: look('Brown|Braun|Brun|Castaño|Castano|Castanho', 'brown hair', 'tom'),
      auburn: look('Auburn|Rotbraun|Auburn|Caoba|Ramato|Acaju', 'auburn hair', 'ines'),
      ginger: look('Ginger|Rotblond|Roux|Pelirrojo|Rosso|Ruivo', 'ginger hair', 'tom'),
      blonde: look('Blonde|Blond|Blond|Rubio|Biondo|Loiro', 'blonde hair', 'ines'),
      honey: look('Honey|Honig|Miel|Miel|Miele|Mel', 'honey hair', 'maya'),
      silver: look('Silver|Silber|Argent|Plata|Argento|Prata', 'silver hair', 'mei'),
    },
  },
  bold: {
    title: 'Bold|Mutig|Audacieux|Atrevido|Audace|Ousado',
    looks: {
      pink: look('Pink|Rosa|Rose|Rosa|Rosa|Rosa', 'pink hair', 'lena'),
      purple: look('Purple|Lila|Violet|Morado|Viola|Roxo', 'purple hair', 'ines'),
      blue: look('Blue|Blau|Bleu|Azul|Blu|Azul', 'blue hair', 'priya'),
      teal: look('Teal|Petrol|Canard|Turquesa|Ottanio|Turquesa', 'teal hair', 'dario'),
      burgundy: look('Burgundy|Weinrot|Bordeaux|Burdeos|Bordeaux|Vinho', 'burgundy hair', 'priya'),
      green: look('Green|Grün|Vert|Verde|Verde|Verde', 'green hair', 'dario'),
    },
  },
  twoTones: {
    title: 'Two tones|Zwei Töne|Deux tons|Dos tonos|Due toni|Dois tons',
    looks: {
      blondeEnds: look(
        'Blonde ends|Blonde Spitzen|Bouts blonds|Puntas rubias|Punte bionde|Pontas loiras',
        'brown hair with blonde ends, ombre',
        'ines',
      ),
      blueEnds: look(
        'Blue ends|Blaue Spitzen|Bouts bleus|Puntas azules|Punte blu|Pontas azuis',
        'black hair with blue ends, ombre',
        'priya',
      ),
      pinkEnds: look(
        'Pink ends|Rosa Spitzen|Bouts roses|Puntas rosas|Punte rosa|Pontas rosa',
        'blonde hair with pink ends, ombre',
        'lena',
      ),
    },
  },
  cut: {
    title: 'Haircut|Schnitt|Coupe|Corte|Taglio|Corte',
    looks: {
      bob: look('Bob|Bob|Carré|Bob|Caschetto|Chanel', 'bob haircut', 'ines'),
      longBob: look('Long bob', 'long bob haircut', 'lena'),
      shoulder: look('Shoulder length', 'shoulder-length haircut', 'ines'),
      fringe: look('Fringe', 'hair with a fringe', 'ines'),
    },
  },
  shape: {
    title: 'Shape|Form|Forme|Forma|Forma|Forma',
    looks: {
      waves: look('Waves|Wellen|Ondulations|Ondas|Onde|Ondas', 'wavy hair', 'yuki'),
      volume: look('Volume|Volumen|Volume|Volumen|Volume|Volume', 'hair with more volume', 'ines'),
    },
  },
}

export const beards: Looks = {
  short: {
    title: 'Short|Kurz|Courte|Corta|Corta|Curta',
    looks: {
      shaved: look('Clean-shaven|Rasiert|Rasé de près|Afeitado|Rasato|Barbeado', 'clean-shaven', 'omar'),
      stubble: look('Stubble|Dreitagebart|Trois jours|Tres días|Tre giorni|Por fazer', 'three-day stubble', 'dario'),
      moustache: look('Mustache|Schnurrbart|Moustache|Bigote|Baffi|Bigode', 'moustache', 'tom'),
      handlebar: look('Handlebar|Zwirbelbart|Guidon|Imperial|A manubrio|Imperial', 'handlebar moustache', 'viktor'),
      goatee: look('Goatee|Kinnbart|Bouc|Perilla|Pizzetto|Cavanhaque', 'goatee', 'kofi'),
      greyGoatee: look(
        'Gray goatee|Kinnbart grau|Bouc gris|Perilla gris|Pizzetto grigio|Grisalho',
        'grey goatee',
        'omar',
      ),
    },
  },
  full: {
    title: 'Full (beard)|Voll|Pleine|Poblada|Piena|Cheia',
    looks: {
      full: look('Full (beard)|Vollbart|Barbe pleine|Completa|Piena|Cheia', 'trimmed full beard', 'tom'),
      fullBlack: look('Black (beard)|Schwarz|Noire|Negra|Nera|Preta', 'full black beard', 'dario'),
      fullBrown: look('Brown (beard)|Braun|Brune|Castaña|Castana|Castanha', 'full brown beard', 'omar'),
      fullGinger: look('Ginger (beard)|Rot|Rousse|Pelirroja|Rossa|Ruiva', 'full ginger beard', 'viktor'),
      fullBlonde: look('Blonde (beard)|Blond|Blonde|Rubia|Bionda|Loira', 'full blonde beard', 'viktor'),
      fullSilver: look('Silver (beard)|Silber|Argentée|Plateada|Argento|Prateada', 'full silver beard', 'kofi'),
    },
  },
  long: {
    title: 'Long|Lang|Longue|Larga|Lunga|Longa',
    looks: {
      viking: look('Viking|Wikinger|Viking|Vikingo|Vichingo|Viking', 'long viking beard', 'tom'),
      gingerViking: look(
        'Red viking|Rotbart|Viking roux|Vikingo rojo|Vichingo rosso|Viking ruivo',
        'long ginger viking beard',
        'viktor',
      ),
      wizard: look('Wizard|Zauberer|Sorcier|Mago|Mago|Mago', 'long white wizard beard', 'dario'),
      blueBeard: look('Blue (beard)|Blau|Bleue|Azul|Blu|Azul', 'long blue beard', 'omar'),
    },
  },
}

/** Clothes keep their cut: a look names colour, cloth and pattern, never a garment that the photo may not show. */
export const dresses: Looks = {
  colours: {
    title: 'Colors|Farben|Couleurs|Colores|Colori|Cores',
    looks: {
      white: look('White|Weiß|Blanc|Blanco|Bianco|Branco', 'white clothes', 'tom'),
      black: look('Black|Schwarz|Noir|Negro|Nero|Preto', 'black clothes', 'ines'),
      navy: look('Navy|Marineblau|Bleu marine|Azul marino|Blu navy|Azul-marinho', 'navy clothes', 'kofi'),
      red: look('Red|Rot|Rouge|Rojo|Rosso|Vermelho', 'red clothes', 'ada'),
      emerald: look('Emerald|Smaragd|Émeraude|Esmeralda|Smeraldo|Esmeralda', 'emerald clothes', 'omar'),
      pink: look('Pink|Rosa|Rose|Rosa|Rosa|Rosa', 'pink clothes', 'mei'),
      yellow: look('Yellow|Gelb|Jaune|Amarillo|Giallo|Amarelo', 'yellow clothes', 'tom'),
      teal: look('Turquoise|Türkis|Turquoise|Turquesa|Turchese|Turquesa', 'turquoise clothes', 'ines'),
      burgundy: look('Burgundy|Weinrot|Bordeaux|Burdeos|Bordeaux|Vinho', 'burgundy clothes', 'ada'),
    },
  },
  cloth: {
    title: 'Cloth|Stoffe|Matières|Telas|Tessuti|Tecidos',
    looks: {
      denim: look('Denim|Jeans|Denim|Vaquero|Denim|Jeans', 'blue denim', 'kofi'),
      knit: look('Knit|Strick|Tricot|Punto|Maglia|Tricô', 'burgundy knitted wool', 'tom'),
      sequins: look('Sequins|Pailletten|Paillettes|Lentejuelas|Paillettes|Paetês', 'gold sequins', 'mei'),
    },
  },
  patterns: {
    title: 'Patterns|Muster|Motifs|Estampados|Fantasie|Estampas',
    looks: {
      stripes: look('Stripes|Streifen|Rayures|Rayas|Righe|Listras', 'white and navy striped clothes', 'mei'),
      checks: look('Checks|Karo|Carreaux|Cuadros|Quadri|Xadrez', 'red and black checked clothes', 'omar'),
      dots: look('Dots|Punkte|Pois|Lunares|Pois|Bolinhas', 'navy and white dotted clothes', 'kofi'),
      flowers: look('Flowers|Blumen|Fleurs|Flores|Fiori|Flores', 'pink and burgundy floral clothes', 'ada'),
      leopard: look('Leopard|Leopard|Léopard|Leopardo|Leopardo|Onça', 'beige and brown leopard clothes', 'ines'),
      camouflage: look(
        'Camouflage|Tarnmuster|Camouflage|Camuflaje|Mimetico|Camuflagem',
        'olive and brown camouflage clothes',
        'omar',
      ),
    },
  },
}

export const skies: Looks = {
  day: {
    title: 'Day|Tag|Jour|Día|Giorno|Dia',
    looks: {
      clear: look('Blue sky|Blauer Himmel|Ciel bleu|Cielo azul|Cielo sereno|Céu azul', 'clear blue sky at noon', 'tom'),
      clouds: look(
        'White clouds|Weiße Wolken|Nuages blancs|Nubes blancas|Nubi bianche|Nuvens',
        'white clouds on a summer day',
        'tom',
      ),
      dawn: look('Sunrise|Morgenrot|Aube|Amanecer|Alba|Amanhecer', 'soft sky at sunrise', 'tom'),
      teal: look('Turquoise|Türkis|Turquoise|Turquesa|Turchese|Turquesa', 'clear turquoise sky at noon', 'tom'),
    },
  },
  evening: {
    title: 'Evening|Abend|Soir|Tarde|Sera|Tarde',
    looks: {
      sunset: look('Sunset|Abendsonne|Couchant|Atardecer|Tramonto|Pôr do sol', 'golden sunset', 'tom'),
      red: look('Red evening|Abendrot|Soir rouge|Tarde roja|Sera rossa|Arrebol', 'red sunset', 'tom'),
      pink: look(
        'Pink clouds|Rosa Wolken|Nuages roses|Nubes rosas|Nuvole rosa|Nuvens rosa',
        'pink cloudy sunset',
        'tom',
      ),
      dusk: look('Dusk|Dämmerung|Crépuscule|Crepúsculo|Crepuscolo|Crepúsculo', 'dusk, blue hour', 'tom'),
      purple: look('Purple dusk|Lila Abend|Soir violet|Cielo lila|Sera viola|Anoitecer roxo', 'purple dusk', 'tom'),
    },
  },
  night: {
    title: 'Night|Nacht|Nuit|Noche|Notte|Noite',
    looks: {
      stars: look('Stars|Sterne|Étoiles|Estrellas|Stelle|Estrelas', 'starry night', 'tom'),
      aurora: look(
        'Northern lights (sky)|Nordlicht|Aurores|Aurora boreal|Aurora|Aurora boreal',
        'aurora at night',
        'tom',
      ),
      moonlit: look(
        'Cloudy night|Wolkennacht|Nuit nuageuse|Luna y nubes|Notte velata|Noite nublada',
        'cloudy night in moonlight',
        'tom',
      ),
    },
  },
  weather: {
    title: 'Weather|Wetter|Météo|Tiempo|Meteo|Clima',
    looks: {
      dramatic: look('Dramatic|Dramatisch|Dramatique|Dramático|Drammatico|Dramático', 'dramatic overcast sky', 'tom'),
      storm: look('Storm|Gewitter|Orage|Tormenta|Tempesta|Tempestade', 'stormy sky', 'tom'),
      fog: look('Fog|Nebel|Brouillard|Niebla|Nebbia|Neblina', 'foggy morning', 'tom'),
      snow: look(
        'Snow clouds|Schneewolken|Ciel de neige|Nevada|Nuvole di neve|Céu de neve',
        'snowing winter sky',
        'tom',
      ),
      rain: look('Rain|Regen|Pluie|Lluvia|Pioggia|Chuva', 'rainy evening', 'tom'),
    },
  },
}

export const lights: Looks = {
  studio: {
    title: 'Studio|Studio|Studio|Estudio|Studio|Estúdio',
    looks: {
      studio: look('Studio|Studio|Studio|Estudio|Studio|Estúdio', 'professional studio light', 'ines'),
      soft: look('Soft|Weich|Doux|Suave|Morbida|Suave', 'soft diffused light', 'lena'),
      drama: look('Dramatic|Dramatisch|Dramatique|Dramática|Drammatica|Dramática', 'dramatic side light', 'kofi'),
      red: look('Red|Rot|Rouge|Roja|Rossa|Vermelha', 'red studio light', 'ada'),
      blue: look('Blue|Blau|Bleu|Azul|Blu|Azul', 'blue studio light', 'viktor'),
      twoLamps: look(
        'Orange and blue|Orange-Blau|Orange-bleu|Naranja y azul|Arancio e blu|Laranja e azul',
        'orange and blue studio light',
        'maya',
      ),
    },
  },
  outdoors: {
    title: 'Outdoors|Draußen|Dehors|Al aire libre|All’aperto|Ao ar livre',
    looks: {
      golden: look(
        'Golden hour|Abendgold|Heure dorée|Hora dorada|Ora d’oro|Hora dourada',
        'golden sunset light',
        'priya',
      ),
      leaves: look(
        'Under leaves|Unter Blättern|Feuillage|Bajo las hojas|Sotto le foglie|Sob as folhas',
        'dappled light through leaves',
        'tom',
      ),
      moon: look('Moonlight|Mondlicht|Clair de lune|Luz de luna|Chiaro di luna|Luar', 'moonlight', 'yuki'),
      fire: look('Campfire|Lagerfeuer|Feu de camp|Hoguera|Falò|Fogueira', 'light of a campfire', 'dario'),
    },
  },
  indoors: {
    title: 'Indoors|Drinnen|Dedans|En casa|In casa|Em casa',
    looks: {
      window: look('Window|Fenster|Fenêtre|Ventana|Finestra|Janela', 'light through a window', 'mei'),
      blinds: look('Blinds|Jalousie|Persiennes|Persianas|Veneziane|Persianas', 'light through blinds', 'omar'),
      candle: look('Candle|Kerze|Bougie|Vela|Candela|Vela', 'candlelight', 'ines'),
    },
  },
  party: {
    title: 'Party|Party|Fête|Fiesta|Festa|Festa',
    looks: {
      neon: look('Neon|Neon|Néon|Neón|Neon|Neon', 'pink and blue neon light', 'sam'),
      stage: look('Stage|Bühne|Scène|Escenario|Palco|Palco', 'concert spotlight', 'kofi'),
      rainbow: look('Rainbow|Regenbogen|Arc-en-ciel|Arcoíris|Arcobaleno|Arco-íris', 'rainbow prism light', 'lena'),
    },
  },
}
