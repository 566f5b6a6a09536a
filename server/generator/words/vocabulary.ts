/*
 * Tells the painter which words stand for which meaning. A table maps each meaning to one string
 * of words with single spaces between them, and `readWish` looks these up in the prompt. A hyphen
 * stands between tokens that must follow each other, so "great-wall" is found in "great wall".
 * Meanings come out by where their words stand in the prompt, and on a tie by the order of the
 * keys. `spelling.ts` takes out `fillers`, `orders` and `removing` by name and splits the values
 * of the other exports, so a new table whose values are not strings would fail while that module
 * loads.
 */
import type { Beard } from '@server/generator/faces/beard'
import type { Expression } from '@server/generator/faces/expressions'
import type { Frame } from '@server/generator/faces/glasses'
import type { Look } from '@server/generator/looks/looks'
import type { LightName } from '@server/generator/people/lighting'
import type { Pattern } from '@server/generator/people/patterns'
import type { Fabric } from '@server/generator/people/threads'
import type { TimeOfDay, Weather } from '@server/generator/scenes/daylight'
import type { Subject } from '@server/generator/solids/subjects'

/**
 * A new member needs its words in `places` too, since a `Words` record must have a key for each
 * meaning. The names are answers and are not looked for themselves: the place "flowers" is found
 * because its list has "flower", to which `sameWord` adds the plural.
 */
export type Place =
  | 'mountains'
  | 'hills'
  | 'forest'
  | 'desert'
  | 'canyon'
  | 'coast'
  | 'beach'
  | 'sea'
  | 'city'
  | 'skyline'
  | 'space'
  | 'moon'
  | 'meadow'
  | 'snow'
  | 'room'
  | 'flowers'
  | 'abstract'
  | 'studio'
  | 'clouds'

/**
 * What the painter understands: a meaning and the words for it, longest forms first where one holds another. Endings in
 * "s", "es", "y" and "ed" are understood by themselves.
 */
type Words<Meaning extends string> = Record<Meaning, string>

/**
 * The place that the prompt names first wins, whatever the order here: in "a beach near the
 * mountains" the beach stands at 1 and the mountains at 4, so `find` gives the beach. Plural
 * endings are added to a listed word but not taken from it, so "stars" here does not make space
 * out of a single "star".
 */
export const places: Words<Place> = {
  mountains:
    'mountain alps peak fjord lake valley glacier highland summit cliff waterfall river great-wall machu-picchu',
  hills: 'hill countryside farm vineyard village field pasture landscape nature park garden',
  forest: 'forest woods woodland jungle pines taiga rainforest',
  desert: 'desert dune sahara oasis pyramid egypt',
  canyon: 'canyon mesa badlands western wild-west mars',
  coast: 'coast island tropical shore bay lagoon palm',
  beach: 'beach seaside',
  sea: 'sea ocean waves underwater horizon open-sea',
  city: 'city street town downtown alley traffic urban cyberpunk tokyo york london paris eiffel rome colosseum berlin road market',
  skyline: 'skyline skyscraper harbour harbor manhattan dubai waterfront',
  space: 'space galaxy nebula planet cosmos universe cosmic stars orbit starry alien giant-planet',
  moon: 'moon lunar crater asteroid',
  meadow: 'meadow wildflower poppy lavender tulip sunflower grassland spring',
  snow: 'snow snowy arctic winter ice iceberg tundra antarctica ski north-pole christmas',
  room: 'room living-room interior kitchen bedroom cafe office house-inside indoor library sofa window living hotel restaurant',
  flowers: 'bouquet flower rose blossom floral petal orchid daisy peony',
  abstract: 'abstract pattern swirl fluid silk wallpaper texture gradient marble shapes geometric',
  studio:
    'studio product render toy figurine clay 3d plain headshot linkedin business-portrait business-photo business-picture corporate-portrait professional-photo professional-portrait professional-picture passport-photo passport-picture application-photo id-photo',
  clouds: 'sky clouds heaven flying above-clouds',
}

/**
 * "moonlit" has to stay in this table: `moons` in `wish.ts` turns "add a full moon" into "make the
 * sky moonlit", which is then read as night here, while the word "moon" would name a place. "dark"
 * may be gone before this table is asked, because a wish whose `colours` were read has spent it on
 * "dark red".
 */
export const times: Words<TimeOfDay> = {
  dawn: 'dawn sunrise morning early',
  day: 'day noon midday daylight sunny bright summer blue-sky afternoon',
  sunset: 'sunset golden evening golden-hour romantic',
  dusk: 'dusk twilight blue-hour',
  night: 'night midnight moonlight moonlit dark aurora fireworks milky-way nocturnal',
}

/**
 * `sameWord` knows plurals but neither "y" nor "ing", which is why "rainy", "stormy" and "snowing"
 * need their own entries beside the plain word. "snow" is in `places` as well, and one token may
 * answer both tables as long as nobody has spent it.
 */
export const weathers: Words<Weather> = {
  clear: 'clear cloudless',
  cloudy: 'cloudy overcast dramatic',
  fog: 'fog foggy mist misty haze mysterious',
  rain: 'rain rainy wet drizzle',
  snow: 'snowing snowfall snowflake blizzard snow',
  storm: 'storm stormy thunder lightning tornado hurricane',
}

/**
 * The keys are passed to `hex`, so each is the colour itself and not just a name for it. Two names
 * in a row count as one colour in `Wish.colours`: "rose gold" finds pink at 0 and gold at 1, and
 * gold is dropped because another name stands right before it. A colour named twice is still found
 * once, at its first place.
 */
export const colours: Words<string> = {
  '#c8322c': 'red scarlet crimson ruby poppy',
  '#7c1f2e': 'burgundy maroon wine',
  '#e8742a': 'orange autumn fall tangerine',
  '#b5622f': 'copper ginger',
  '#f0c230': 'yellow lemon sunflower',
  '#d9a63e': 'gold golden',
  '#b98a4c': 'honey',
  '#3f9a52': 'green emerald',
  '#7a8a3c': 'olive khaki',
  '#2fa79c': 'teal turquoise mint',
  '#2f6cc8': 'blue azure sapphire',
  '#1e2f5c': 'navy indigo',
  '#8a4ac0': 'purple violet lilac lavender',
  '#e86aa4': 'pink magenta rose-gold fuchsia',
  '#d9bc90': 'blonde blond platinum',
  '#6a4326': 'brown brunette chestnut chocolate caramel',
  '#87432c': 'auburn redhead',
  '#191718': 'black',
  '#efece6': 'white ivory cream',
  '#8e9298': 'grey gray silver ash wolf',
  '#d9bf98': 'beige sand tan',
}

/**
 * A word may carry a colour along with its subject. "a wolf" is a fox here and grey in `colours`,
 * both at token 1, so `coloursOf` gives the fox its grey. The lists of `house` and `castle` also
 * go into the pattern `agedThing` in `wish.ts`, where "my old cottage" makes nobody old, so their
 * words must hold no signs that mean something in a regular expression.
 */
export const subjects: Words<Subject> = {
  cat: 'cat kitten kitty',
  dog: 'dog puppy corgi labrador pug',
  bear: 'bear teddy panda',
  rabbit: 'rabbit bunny hare',
  fox: 'fox wolf coyote',
  penguin: 'penguin',
  bird: 'bird parrot owl sparrow robin',
  fish: 'fish whale dolphin shark',
  dragon: 'dragon dinosaur monster',
  horse: 'horse pony',
  unicorn: 'unicorn',
  robot: 'robot android mech',
  astronaut: 'astronaut cosmonaut spaceman',
  person: 'person man woman girl boy people traveller traveler hiker wanderer child couple',
  snowman: 'snowman',
  rocket: 'rocket spaceship spacecraft shuttle',
  car: 'car taxi convertible automobile',
  boat: 'boat sailboat ship yacht sailing',
  balloon: 'balloon hot-air airship',
  house: 'house cabin cottage hut barn home',
  castle: 'castle palace fortress tower',
  lighthouse: 'lighthouse',
  cup: 'cup coffee tea mug latte cappuccino',
  cake: 'cake cupcake birthday',
  mushroom: 'mushroom toadstool',
  heart: 'heart love valentine',
  star: 'star trophy',
  tree: 'tree oak',
}

/**
 * Here the order of the keys matters, because some looks begin with the same word. "film grain"
 * finds `vintage` and, by "film" alone, `cinema`, both at 0, and the earlier key comes first; in
 * the same way "fairy tale" is `anime` before it is `dream`. "b&w" can be found as one token
 * because `plain` keeps the "&". The sayings in `wish.ts` write "vintage" and "colourful" into a
 * prompt and count on finding them here.
 */
export const looks: Words<Look> = {
  oil: 'oil painting van-gogh impressionist impasto renaissance classical canvas painted baroque',
  watercolour: 'watercolor watercolour aquarelle',
  sketch: 'sketch pencil drawing charcoal line-art drawn',
  comic: 'comic cartoon superhero-comic graphic-novel manga',
  anime: 'anime animated animation fairy-tale storybook illustration',
  pixel: 'pixel 8-bit retro-game pixelated arcade',
  neon: 'neon cyberpunk synthwave vaporwave futuristic',
  vintage: 'vintage retro old-photo polaroid nostalgic 70s 80s 90s film-grain analog antique',
  noir: 'noir monochrome black-and-white b&w',
  pop: 'pop-art warhol popart',
  dream: 'dreamy dream soft ethereal fairy magical fantasy glow',
  cinema: 'cinematic movie film blockbuster cinema epic film-still',
  golden: 'warm golden-hour sunlit',
  frost: 'cold cool frosty frost icy',
  toy: 'miniature tilt-shift diorama toy-world',
  vivid: 'vivid vibrant colorful colourful saturated hdr',
}

/** What a portrait can be of; it tells a template that makes one from a wish to change a photo. */
export const costumes: Words<string> = {
  suit: 'suit tuxedo business tie formal businessman ceo blazer headshot linkedin groom professional office-wear corporate',
  dress: 'dress gown skirt summer-dress wedding bride prom',
  shirt: 't-shirt shirt tee blouse casual top',
  hoodie: 'hoodie sweatshirt streetwear hip-hop sporty',
  leather: 'leather biker rocker motorcycle rock-star punk',
  sweater: 'sweater pullover knit jumper cozy cosy cardigan',
  astronaut: 'astronaut spacesuit cosmonaut nasa',
  hero: 'superhero hero cape super',
  knight: 'knight armor armour warrior medieval soldier samurai viking gladiator',
  royal: 'king queen royal prince princess crown emperor monarch royalty',
  wizard: 'wizard witch magician sorcerer mage halloween',
  kimono: 'kimono geisha japanese yukata hanbok',
  doctor: 'doctor nurse scientist surgeon lab-coat',
  chef: 'chef cook baker',
  pirate: 'pirate captain sailor',
  santa: 'santa claus father-christmas',
  cowboy: 'cowboy cowgirl sheriff western rancher',
}

/**
 * Some of these words, such as "warm" and "side", are fillers too. That does not keep them from
 * being found, since `matches` does not look at `fillers`; it only keeps them out of `missing`. A
 * hyphenated entry needs its tokens in this very order: "pink and blue" fits, "blue and pink" does
 * not.
 */
export const lights: Words<LightName> = {
  studio: 'studio professional three-point rim key-light',
  soft: 'soft diffused gentle natural beauty daylight cloudy',
  golden: 'golden sunset sunrise warm sun sunlight sunny',
  neon: 'neon cyberpunk club pink-and-blue duotone city-lights',
  drama: 'dramatic contrast noir dark rembrandt moody chiaroscuro side shadow',
  moon: 'moon moonlight night cold blue-hour',
  candle: 'candle candlelight lantern',
  fire: 'fire campfire flame fireplace',
  blinds: 'blinds stripes venetian jalousie',
  leaves: 'leaves forest dappled tree foliage',
  window: 'window cross frame',
  rainbow: 'rainbow prism colorful colourful disco holographic',
  stage: 'stage concert spotlight theatre theater show party',
}

/**
 * Words of three letters, like "sad", "mad" and "cry", have to be typed correctly, since
 * `isMisspelt` refuses anything shorter than four. The plural rules reach verbs as well: "kisses"
 * comes from "kiss" and "cries" from "cry", but "smiling" must be listed.
 */
export const expressions: Words<Expression> = {
  smile: 'smile smiling happy cheerful friendly',
  laugh: 'laugh laughing',
  surprise: 'surprise surprised shocked amazed wow',
  sad: 'sad crying unhappy cry',
  angry: 'angry mad furious',
  serious: 'serious',
  wink: 'wink winking',
  kiss: 'kiss kissing pout',
  calm: 'sleeping asleep closed-eyes meditate',
}

/** What of a photo a change can be about. */
export type Part =
  | 'background'
  | 'sky'
  | 'beard'
  | 'glasses'
  | 'hair'
  | 'lips'
  | 'clothes'
  | 'people'
  | 'thing'
  | 'damage'
  | 'noise'
  | 'shake'

/**
 * `byColours` asks this table whether "the dress blue and the lips red" are two changes, so a word
 * added here can also change where a wish is split. `clothes` and `thing` are joined into
 * `agedThing` with each space turned into "|". A double space there would leave an empty choice
 * that fits any word after "old", and "an old man" would lose his age of 76.
 */
export const parts: Words<Part> = {
  background: 'background backdrop',
  sky: 'sky',
  beard: 'beard moustache mustache stubble goatee shave clean-shaven',
  glasses: 'glasses sunglasses spectacles goggles',
  hair: 'hair hairstyle haircut',
  lips: 'lip lipstick mouth',
  clothes:
    'clothes clothing outfit dress gown skirt shirt t-shirt tshirt tee polo jersey blouse top sweater pullover jumper cardigan jacket coat hoodie suit blazer',
  people:
    'person people man woman girl boy guy lady child kid stranger friend crowd everybody everyone passer-by passerby pedestrian tourist hiker walker cyclist surfer skater photographer runner jogger climber swimmer skier snowboarder waiter waitress bystander',
  /** What a photo without people can be of. */
  thing:
    'car taxi bus van truck lorry motorcycle motorbike scooter bicycle bike boat ship sofa couch chair armchair bottle cup mug drink cocktail vase bag shoe flower cake ball book',
  damage: 'scratch dust fold crease crack stain damage damaged tear',
  noise: 'noise grain grainy noisy',
  shake: 'blur blurry shake shaky',
}

/** How long hair is to be, longer names before those that begin alike. */
export const hairLengths = {
  'long-bob': 'long-bob lob',
  'french-bob': 'french-bob',
  'classic-bob': 'bob chin-length',
  'shoulder-length': 'shoulder-length shoulder medium-length',
  short: 'short',
  shorter: 'shorter trim trimmed',
  longer: 'long longer extension',
} as const
/**
 * "curly", "curl" and "afro" are also in `orders.cut`, so one token can answer both questions.
 * "big" is a filler elsewhere, yet "big hair" still finds `blowout`.
 */
export const hairShapes = {
  'beach-waves': 'wavy wave curly curl',
  sleek: 'sleek straight straightened',
  blowout: 'volume voluminous fuller thicker blowout big afro',
} as const

/**
 * Gives a list that can be spread into `Wish.has`, which looks up all the words even after one has
 * fitted, so that each one present counts as understood. Nothing is trimmed: a space at either end
 * would add an empty word. `spelling.ts` takes these entries whole, so the halves of
 * "dark-circles" do not become known words through this list.
 */
const listed = (words: string): readonly string[] => words.split(/\s+/)

/** What else a photo is told to do or to become. */
export const orders = {
  keep: listed('keep'),
  text: listed('text write caption letter'),
  move: listed('move shift push'),
  everybody: listed('everybody everyone all both them their us our'),
  others: listed('everybody everyone all people others other else crowd background behind'),
  rest: listed('others other else crowd background behind'),
  left: listed('left'),
  right: listed('right'),
  middle: listed('middle center centre'),
  up: listed('up down'),
  swap: listed('swap face'),
  together: listed('together add join beside next couple friend'),
  figure: listed('figurine figure funko action-figure bobblehead'),
  age: listed('old older young younger year age aged child kid baby toddler teenager'),
  /** Haircuts that no hair in a photo can be laid into. */
  cut: listed('curly curl afro pixie buzz bald bun ponytail mohawk undercut updo braid dreadlock mullet slicked'),
  vehicle: listed('car taxi bus van truck lorry automobile convertible'),
  fringe: listed('fringe bangs'),
  makeup: listed(
    'makeup make-up cosmetic lipstick gloss blush rouge eyeshadow eye-shadow eyeliner kohl mascara contour bronzer highlighter',
  ),
  teeth: listed('teeth tooth'),
  skin: listed('skin wrinkle pimple acne blemish dark-circles smooth soft clear flawless retouch eye'),
  winter: listed('winter'),
  autumn: listed('autumn fall'),
  blur: listed('blur bokeh blurred blurry'),
  light: listed('light lighting lit spotlight'),
  restore: listed('restore repair'),
  colourise: listed('colorize colourise colorise colourize'),
  clearer: listed('sharpen sharper sharp enhance quality clearer upscale unblur'),
  brighter: listed('brighter brighten lighter lighten'),
  darker: listed('darker darken'),
  contrast: listed('contrast punchy'),
  vivid: listed('saturated saturation colorful colourful'),
  muted: listed('muted desaturated pale'),
  warmer: listed('warmer'),
  colder: listed('colder cooler cool'),
  vignette: listed('vignette'),
  grey: listed('monochrome greyscale grayscale black-and-white black-white'),
} as const

/**
 * An array, because it is spread into `has` and searched with `includes`. `withWhomItMeans` needs
 * both: "Get rid of him" has a removing word, and "rid", which is no filler, comes back from
 * `meant` and is excused by `includes`. So the sentence names nobody itself and is joined to the
 * one before.
 */
export const removing = 'remove removing removed delete erase without rid hide shave shaved no off away'.split(' ')

/**
 * Each piece of a hyphenated name may be in the plural, so "black frames" fits "black-frame". Some
 * words mean something else in another table: "thick" is a square frame here and a full beard in
 * `beards`, so the answer depends on which table is asked.
 */
export const frames: Words<Frame> = {
  aviator: 'aviator pilot',
  round: 'round circle lennon hipster wire thin',
  cat: 'cat-eye cat cateye fifties',
  heart: 'heart party funny',
  sport: 'sport sporty ski goggles shield futuristic',
  square: 'square rectangular wayfarer thick nerd classic black-frame reading horn-rimmed browline tortoise',
}

/**
 * "beard" itself stands for a full one, and a word before it wins by its place: "no beard" finds
 * `none` at 0 and `full` at 1, "long beard" finds `long` first, and a bare "beard" leaves `full`.
 */
export const beards: Words<Beard> = {
  none: 'shaved clean-shaven shave no-beard without smooth',
  stubble: 'stubble three-day short five-o-clock',
  handlebar: 'handlebar dali curled',
  goatee: 'goatee van-dyke chin circle anchor',
  moustache: 'moustache mustache chevron',
  long: 'long viking wizard lumberjack',
  full: 'full beard thick boxed trimmed',
}

/**
 * A pattern does as well as a colour when `byColours` splits a wish: "the shirt striped and the
 * lips red" becomes two parts. "floral" and "flower" name a place too, and "plain" a studio,
 * unless `spend` has used them up on the clothes first.
 */
export const patterns: Words<Pattern> = {
  pinstripes: 'pinstripe pinstriped',
  stripes: 'striped stripe',
  dots: 'dot polka spotted dotted',
  checks: 'checked plaid tartan flannel chequered checkered',
  flowers: 'floral flower flowery hawaiian',
  leopard: 'leopard animal-print',
  camouflage: 'camouflage camo',
  plain: 'plain',
}

/**
 * The singular is enough for "jeans" and "sequins", as the plural is added when comparing. "silk"
 * is also a word for the `abstract` place, so whoever asks for both must spend the fabric before
 * asking for the place.
 */
export const fabrics: Words<Fabric> = {
  denim: 'denim jean',
  knit: 'knit knitted wool woollen woolen',
  leather: 'leather',
  silk: 'silk silken satin',
  sequins: 'sequin glitter sparkling sparkle shiny metallic',
  cotton: 'cotton linen',
}

/** Words that carry no picture of their own. */
export const fillers = new Set(
  `a an the and or of in on at to from with without by for as is are be it its this that these those my me i you your his her their our
  one two three some very more most really just like looks look looking into onto over under near behind beside around through across
  remove removing removed delete erase hide move fix nicer prettier better improve hard bold ink line lines
  make turn change replace put add give show create generate draw paint render photo photograph picture image portrait selfie video clip film shot scene
  style styled view close up closeup wide angle high low quality detailed detail details realistic photorealistic hyperrealistic 4k 8k hd uhd resolution best
  beautiful elegant pretty cute nice amazing stunning gorgeous lovely perfect big large small little tiny huge tall short time old new young modern simple minimal minimalist
  lens bokeh depth field camera light lighting lit background foreground colour color colours colors tone tones atmosphere mood
  please don anything jus avatar portrait change changes without-changing can could would want have has all every each full while there where when then so that who which same keep person face faces people me
  standing sitting walking running flying floating sailing driving riding wearing holding playing sitting lying dancing slowly gently calm quiet peaceful
  art artwork artistic aesthetic masterpiece trending effect filter let them they he she him not no do does dont
  would should will shall must might may need like love want wish gonna wanna i'd i'm let us get got take took go going
  what how if too also still lots plenty tons bunch youth childhood memory memories even again rather quite pretty little lot bit much many less something anything somehow thank thanks hi hello hey ok okay pls plz thx lol haha omg kindly
  photos pictures images pic pics photographs years
  over cozy cosy warm drinking eating reading sleeping during above below between next top bottom left right front back side inside outside middle center centre distance distant far away`.split(
    /\s+/,
  ),
)
