/*
 * Two tables of plain data, with nothing computed: `groups` holds the settings of the colour
 * filters, sorted into groups with a title, and `effects` holds only titles and names, by the key
 * of each effect. A filter's key is also its name and is not translated, while the words for
 * groups and effects are written in several languages within one string. No filter name occurs in
 * two groups and no effect key in two sections, so a name alone is enough to find its entry; a new
 * one should keep to that. The import is only a type and leaves nothing behind at run time.
 */
import type { Grading } from './grading'

/**
 * The languages stand in one string with bars between them, in the order English, German, French,
 * Spanish, Italian, Portuguese. Only the place tells which is which: in
 * 'Cool|Kühl|Froid|Frío|Freddo|Frio' the fourth is Spanish and the sixth Portuguese. A word that
 * is the same in several languages is therefore repeated, as in the title of the cinema group,
 * since leaving one out would move all later ones by a place. The titles and names in `effects`
 * follow the same order, except for 'Glitch', which stands alone, without bars.
 */
interface Group {
  /** In all languages we write ourselves. */
  title: string
  /**
   * A look names just the settings it changes; Amber has three. Pairs need both numbers, so a zero
   * is written out where one half does nothing: Lagoon has greens [22, 0], Amber blues [0, -0.25].
   * The three numbers of `grey` add up to 1 in every look that has them, even with a negative one:
   * Storm has 0.62 + 0.42 - 0.04. Whoever changes one has to balance it with the others. None of
   * these looks sets `colour`, though Sepia and Cobalt still set `warm` and `rose`. Across the
   * table, `exposure` runs from -0.14 to 0.2 and `contrast` from -0.14 to 0.26.
   */
  looks: Record<string, Grading>
}

/** The looks of the filters by their names. */
export const groups: Record<string, Group> = {
  portrait: {
    title: 'Portrait|Porträt|Portrait|Retrato|Ritratto|Retrato',
    looks: {
      Linen: { exposure: 0.1, contrast: -0.06, warm: 0.006, colour: -0.08, fade: 0.02 },
      Peach: { exposure: 0.12, rose: 0.008, warm: 0.01, colour: 0.04, greens: [12, -0.2] },
      Porcelain: { exposure: 0.2, contrast: -0.04, warm: -0.004, colour: -0.16, soft: 0.01 },
      Honey: { exposure: 0.06, contrast: 0.06, warm: 0.016, rose: 0.003, blues: [0, -0.25] },
      Blossom: { exposure: 0.1, rose: 0.013, colour: -0.06, fade: 0.025, lights: [20, 0.015] },
      Clear: { exposure: 0.08, contrast: 0.12, colour: 0.1 },
      Studio: { contrast: 0.17, colour: -0.04, warm: 0.002, shadows: [250, 0.015] },
      Velvet: { exposure: -0.04, contrast: 0.14, warm: 0.008, colour: -0.1, fade: 0.03, shadows: [330, 0.018] },
    },
  },
  film: {
    title: 'Film|Film|Argentique|Película|Pellicola|Filme',
    looks: {
      Harbour: { contrast: 0.08, fade: 0.05, shadows: [200, 0.027], lights: [80, 0.021], greens: [-10, -0.2] },
      Meadow: { exposure: 0.08, fade: 0.035, warm: 0.006, greens: [-14, -0.1], blues: [-12, -0.15], colour: 0.04 },
      Sundown: { fade: 0.04, warm: 0.014, shadows: [300, 0.024], lights: [70, 0.03], colour: 0.05 },
      Matinee: { contrast: 0.16, fade: 0.03, colour: 0.12, rose: 0.004, blues: [-8, 0.1] },
      Attic: { contrast: -0.08, fade: 0.08, soft: 0.02, colour: -0.25, warm: 0.014 },
      Polar: { exposure: 0.06, fade: 0.06, soft: 0.015, colour: -0.14, shadows: [230, 0.033], lights: [95, 0.015] },
      Cassette: { contrast: 0.06, fade: 0.06, rose: 0.01, shadows: [280, 0.03], lights: [60, 0.021] },
      Archive: { contrast: 0.1, fade: 0.05, colour: -0.35, shadows: [160, 0.018], lights: [85, 0.033] },
    },
  },
  golden: {
    title: 'Warm|Warm|Chaud|Cálido|Caldo|Quente',
    looks: {
      Amber: { warm: 0.022, contrast: 0.06, blues: [0, -0.25] },
      Terrace: { exposure: 0.1, warm: 0.014, rose: 0.005, greens: [-18, -0.15], colour: 0.06 },
      Cinnamon: { contrast: 0.1, warm: 0.012, rose: 0.01, colour: -0.12, shadows: [40, 0.021] },
      Harvest: { warm: 0.018, greens: [-32, -0.05], contrast: 0.08, colour: 0.05 },
      Candle: { exposure: -0.05, warm: 0.026, rose: 0.007, contrast: 0.1, fade: 0.02 },
      Desert: { exposure: 0.06, warm: 0.014, blues: [-24, -0.35], colour: -0.1, fade: 0.03, lights: [65, 0.021] },
      Apricot: { exposure: 0.15, warm: 0.012, rose: 0.01, contrast: -0.05, fade: 0.03, colour: -0.04 },
    },
  },
  cool: {
    title: 'Cool|Kühl|Froid|Frío|Freddo|Frio',
    looks: {
      Fjord: { warm: -0.014, contrast: 0.1, colour: -0.08, greens: [14, -0.25] },
      Mist: { exposure: 0.1, contrast: -0.14, fade: 0.07, soft: 0.02, warm: -0.008, colour: -0.22 },
      Glacier: { exposure: 0.12, warm: -0.018, rose: -0.004, colour: -0.06, contrast: 0.06 },
      Lagoon: { contrast: 0.06, blues: [-28, 0.12], greens: [22, 0], warm: -0.006 },
      Slate: { contrast: 0.15, colour: -0.35, warm: -0.008, fade: 0.02 },
      Lilac: { exposure: 0.08, rose: 0.01, warm: -0.012, fade: 0.03, blues: [10, -0.1] },
      Rain: { exposure: -0.05, contrast: 0.04, colour: -0.24, shadows: [220, 0.036], fade: 0.035 },
    },
  },
  cinema: {
    title: 'Cinema|Kino|Cinéma|Cine|Cinema|Cinema',
    looks: {
      Premiere: { contrast: 0.12, shadows: [205, 0.048], lights: [65, 0.039], greens: [18, -0.25] },
      Noon: { contrast: 0.16, warm: 0.012, colour: -0.14, greens: [-24, -0.25], blues: [-20, -0.1] },
      Neon: { contrast: 0.1, shadows: [290, 0.034], lights: [200, 0.021], colour: 0.12, blues: [8, 0.1] },
      Midnight: { exposure: -0.14, contrast: 0.12, shadows: [245, 0.051], colour: -0.16, warm: -0.006 },
      Silence: { contrast: 0.2, colour: -0.45, shadows: [210, 0.021] },
      Jungle: { contrast: 0.1, shadows: [160, 0.039], lights: [90, 0.024], colour: -0.1 },
      Reel: { contrast: 0.06, fade: 0.045, soft: 0.015, shadows: [190, 0.033], lights: [50, 0.033], colour: -0.06 },
    },
  },
  blackAndWhite: {
    title: 'Black and white|Schwarz-Weiß|Noir et blanc|Blanco y negro|Bianco e nero|Preto e branco',
    looks: {
      Silver: { grey: [0.3, 0.55, 0.15], contrast: 0.06 },
      Ink: { grey: [0.35, 0.5, 0.15], contrast: 0.26, exposure: -0.02 },
      Ash: { grey: [0.3, 0.55, 0.15], contrast: -0.1, fade: 0.08, soft: 0.03 },
      Marble: { grey: [0.55, 0.4, 0.05], exposure: 0.12, contrast: 0.1 },
      Storm: { grey: [0.62, 0.42, -0.04], contrast: 0.22, exposure: -0.06 },
      Sepia: { grey: [0.35, 0.5, 0.15], contrast: 0.04, fade: 0.04, warm: 0.03, rose: 0.014, lights: [70, 0.045] },
      Cobalt: { grey: [0.32, 0.54, 0.14], contrast: 0.12, warm: -0.018, rose: -0.003 },
    },
  },
}

/** The effects by their files. */
export const effects: Record<string, { title: string; names: Record<string, string> }> = {
  film: {
    title: 'Film|Film|Argentique|Película|Pellicola|Filme',
    names: {
      grain: 'Grain|Korn|Grain|Grano|Grana|Grão',
      leak: 'Light leak|Lichteinfall|Fuite de lumière|Fuga de luz|Infiltrazione|Luz vazada',
      dust: 'Dust|Staub|Poussière|Polvo|Polvere|Poeira',
      halation: 'Red halo|Roter Hof|Halo rouge|Halo rojo|Alone rosso|Halo vermelho',
    },
  },
  light: {
    title: 'Light|Licht|Lumière|Luz|Luce|Luz',
    names: {
      glow: 'Glow|Leuchten|Éclat|Brillo|Bagliore|Brilho',
      dream: 'Soft focus|Weichzeichner|Flou doux|Enfoque suave|Effetto flou|Foco suave',
      sunbeams: 'Sunbeams|Strahlen|Rayons|Rayos de sol|Raggi di sole|Raios de sol',
      rainbow: 'Rainbow|Regenbogen|Arc-en-ciel|Arcoíris|Arcobaleno|Arco-íris',
      lights: 'City lights (effect)|Lichter|Lumières|Luces|Luci|Luzes',
      snow: 'Snow|Schnee|Neige|Nieve|Neve|Neve',
    },
  },
  print: {
    title: 'Print|Druck|Imprimé|Impreso|Stampa|Impressão',
    names: {
      halftone: 'Halftone|Raster|Trame|Trama|Retino|Retícula',
      poster: 'Poster|Plakat|Affiche|Póster|Poster|Pôster',
      pencil: 'Pencil|Bleistift|Crayon|Lápiz|Matita|Lápis',
      engraving: 'Engraving|Kupferstich|Gravure|Grabado|Incisione|Gravura',
    },
  },
  screen: {
    title: 'Screen|Bildschirm|Écran|Pantalla|Schermo|Tela',
    names: {
      glitch: 'Glitch',
      prism: 'Prism|Prisma|Prisme|Prisma|Prisma|Prisma',
      monitor: 'Monitor|Monitor|Moniteur|Monitor|Monitor|Monitor',
      pixels: 'Pixels|Pixel|Pixels|Píxeles|Pixel|Pixels',
      miniature: 'Miniature|Miniatur|Miniature|Miniatura|Miniatura|Miniatura',
    },
  },
}
