// The people and things of a sentence: which of its words name one, and whom it belongs to.
import { drawings } from '@server/generator/illustrated/drawings'
import { isFar } from '@server/generator/illustrated/kinds'
import { nouns as english, type Named } from '@server/generator/illustrated/nouns'
import type { Phrase } from '@server/generator/illustrated/phrases'
import { hasRoof, isRoofOf, settled } from '@server/generator/illustrated/positions'
import {
  after,
  articles,
  before,
  done,
  doubtful,
  generic,
  isAnimal,
  isThing,
  lastOf,
  nounOf,
  type Pending,
  plants,
  type Reading,
  wayTo,
} from '@server/generator/illustrated/reading'
import { colours, places, relations, sizes } from '@server/generator/illustrated/sceneWords'
import { costumeOf, partFor } from '@server/generator/illustrated/wearing'

const bodily = /^(nose|noses|eyes|ears|mouth|buttons|hair|fur|tail)$/
/** "Pumpkin soup" is a soup: the first of two nouns side by side only says of what kind. */
function isMaterial(reading: Reading, { name, kind }: Named, isListed: boolean): boolean {
  const { phrases, at } = reading
  const head = after(reading)
  const other = nounOf(head)
  // "Grandma's red bicycle."
  if (phrases[at]!.owns && head && colours[head.english] && nounOf(phrases[at + 2])?.kind === 'thing') return true
  // A rose garden is a garden.
  if (plants.test(name) && head && places.has(head.english) && !other) return true
  // A carrot nose is no carrot.
  if (kind === 'thing' && bodily.test(head?.english ?? '')) return true
  // Of grandma's pie only the pie is seen.
  if (phrases[at]!.owns && other?.kind === 'thing') return true
  if (isListed || kind !== 'thing' || !head || other?.kind !== 'thing' || other.name === name) return false
  // A dog sled needs its dog, chicken soup doesn't show any.
  if (isAnimal(name) && drawings()[other.name]?.kind !== 'food') return false
  return !doubtful.has(head.english) && !relations.has(head.english)
}

export function readThing(reading: Reading, phrase: Phrase): boolean {
  if (!isThing(reading, phrase)) return false
  const noun = nounOf(phrase)!
  const { phrases, at } = reading
  const [one, last] = [before(reading), lastOf(reading)]
  // Who fishes from a boat is in it, and who hangs from a tree, too.
  const isAboard = last !== undefined && /^(from|off)$/.test(wayTo(reading)) && /canoe|boat|ship|-tree$/.test(noun.name)
  // Babies and pets are held in both arms.
  const isHeld = phrases
    .slice(Math.max(0, at - 4), at)
    .some(({ english: word }) => /^(holding|hugging|carrying|cuddling|holds|hugs|carries)$/.test(word))
  const isSmall = noun.name === 'baby' || (isHeld && isAnimal(noun.name) && noun.height <= 50)
  const isCradled = last?.kind === 'person' && isSmall && reading.next.relation === 'with'
  const next: Pending = isAboard
    ? { ...reading.next, relation: 'in' }
    : isCradled
      ? { ...reading.next, relation: 'lap' }
      : reading.next
  if (isRoofOf(reading, noun)) return done(reading)
  // "A bouquet for my wife" shows the flowers.
  const isGiven = noun.kind === 'person' && wayTo(reading) === 'for'
  if (isGiven && !reading.asked.nouns.some(({ kind, name }) => kind === 'person' || isAnimal(name))) {
    const said = { ...reading.next }
    reading.recipient = () => add(reading, noun, phrase, said)
    return done(reading)
  }
  // The mother of ducklings is a duck.
  const [first] = reading.asked.nouns
  const isParent =
    /^(mother|mum|mom|father|dad|parents?)$/.test(phrase.english) && /^(its|their)$/.test(one?.english ?? '')
  if (isParent && first && isAnimal(first.name)) {
    reading.asked.nouns.push({ ...first, written: phrase.written, many: 1, size: first.size * 1.5, relation: 'and' })
    return done(reading)
  }
  // And a bird's babies are birds.
  const isYoung = noun.name === 'baby' && /^(its|their|her|his)$/.test(one?.english ?? '')
  if (isYoung && first && isAnimal(first.name)) {
    const many = next.many ?? (phrase.plural ? 3 : 1)
    reading.asked.nouns.push({ ...first, written: phrase.written, many, size: first.size * 0.55, relation: 'and' })
    return done(reading)
  }
  if (next.relation === 'without' || isMaterial(reading, noun, phrase.noun !== undefined)) {
    if (next.relation === 'without') done(reading)
    return true
  }
  // A field of lavender is full of it.
  if (plants.test(noun.name) && next.relation === 'of' && !last && reading.asked.place) return done(reading)
  // "A giant teddy" is no giant's.
  const isBeside =
    one !== undefined &&
    !one.ends &&
    !one.owns &&
    !sizes[one.english] &&
    nounOf(one) !== undefined &&
    last?.relation === 'and'
  // "Bir vazo çiçek", "ein Korb Äpfel": what fills it stands right behind.
  if (isBeside && phrase.noun && /^(amphora|basket|bowl|bucket)$/.test(last.name) && next.relation === 'and') {
    add(reading, noun, phrase, { ...next, relation: 'of' })
    return done(reading)
  }
  // So is a newborn baby.
  if (one && !one.ends && last?.name === noun.name && nounOf(one)?.name === noun.name) return done(reading)
  // A golden retriever puppy is said twice.
  if (isBeside && isAnimal(last.name) && generic.test(phrase.english) && !generic.test(one.english)) {
    last.size *= /puppy|kitten|cub|baby|foal/.test(phrase.english) ? 0.8 : 1
    return true
  }
  // A mother kangaroo is a kangaroo.
  const isParentOfAll = /^(mother|mum|mom|mama|mommy|father|dad|daddy|papa|baby)$/.test(one?.english ?? '')
  if (isBeside && isParentOfAll && isAnimal(noun.name) && last.kind === 'person') {
    reading.asked.nouns.pop()
    add(reading, noun, phrase, { ...next, size: one!.english === 'baby' ? 0.6 : last.size })
    return done(reading)
  }
  // A bunny couple are two bunnies, and a mermaid princess is one mermaid.
  const isGroup = noun.kind === 'person' && /^(woman-and-man.*|family|friends|twins|band|crowd)$/.test(noun.name)
  if (isBeside && isGroup && isAnimal(last.name)) {
    // "A cat and a mouse, friends" are two already.
    if (reading.asked.nouns.length < 2) last.many = /^(woman|twins)/.test(noun.name) ? 2 : 4
    return true
  }
  if (isBeside && noun.kind === 'person' && last.kind === 'person' && !costumeOf(last.name, last.brings)) return true
  // "The boy swings" needs both.
  if (isBeside && noun.name === 'swing' && (last.kind === 'person' || isAnimal(last.name))) {
    add(reading, noun, phrase, { ...next, relation: 'on' })
    return done(reading)
  }
  // The family dog is no family, and a viking ship no viking.
  const isOnlyKind = !isAnimal(noun.name) || !costumeOf(last?.name ?? '', last?.brings)
  if (
    isBeside &&
    !phrase.noun &&
    !/ing\b/.test(phrase.english) &&
    last.kind === 'person' &&
    noun.kind === 'thing' &&
    isOnlyKind &&
    !partFor(noun.name)
  ) {
    reading.asked.nouns.pop()
    add(reading, noun, phrase, next)
    return done(reading)
  }
  // "A pirate frog" and "a frog pirate" are frogs in a costume, and so is one who "is a king".
  const isCalled = one !== undefined && articles.test(one.english) && phrases[at - 2]?.english === 'is'
  const isSomebody = noun.kind === 'person' && costumeOf(noun.name, noun.brings) !== undefined
  if (last && isSomebody && isAnimal(last.name) && (isBeside || isCalled))
    add(reading, noun, phrase, { relation: 'as' })
  else if (isBeside && last.kind === 'person' && costumeOf(last.name, last.brings) && !next.many) {
    reading.asked.nouns.pop()
    add(reading, noun, phrase, { ...next, many: last.many > 1 ? last.many : undefined, size: last.size })
    reading.asked.nouns.push({ ...last, relation: 'as' })
  } else {
    // "A kangaroo boxing" has the gloves.
    const isOwn = /ing( \w+ teeth)?$/.test(phrase.english) || (partFor(noun.name) !== undefined && !next.many)
    add(reading, noun, phrase, isBeside && isOwn && next.relation === 'and' ? { ...next, relation: 'with' } : next)
    settled(reading)
  }
  return done(reading)
}

/** Smaller than the parents beside them. */
const isYoung = /^(kitten|puppy|puppies|foal|calf|calves|lamb|cub|duckling|piglet|fawn)s?$/

export function add(reading: Reading, named: Named, { english: word, written, plural }: Phrase, said: Pending): void {
  const { title: _, ...noun } = named
  const { asked: result } = reading
  const last = result.nouns.at(-1)
  // Who is in a wheelchair is drawn with it.
  if (/^(on|in)$/.test(said.relation) && noun.name === 'manual-wheelchair' && last?.kind === 'person') {
    Object.assign(last, { name: 'person-in-manual-wheelchair', height: Math.max(82, last.height) })
    return
  }
  // "За столом": who is behind a table sits at it.
  if (said.relation === 'behind' && noun.name === 'table' && last?.kind === 'person') {
    result.place ??= 'table'
    return
  }
  // "Dressed in astronaut" is how some languages put it.
  if (said.relation === 'wearing' && costumeOf(noun.name, noun.brings) && noun.kind === 'person') said.relation = 'as'
  const isPerson = noun.kind === 'person'
  // "A picture of a cat" is about the cat, and what is far away is behind everything.
  const isAlone =
    (said.relation === 'of' && !last) ||
    (said.relation === 'behind' && isFar.test(noun.name) && !(last && hasRoof.test(noun.name)))
  let next: Pending = isAlone ? { ...said, relation: 'and' } : said
  // "My dad as a knight" is that knight; children and women put on his hat.
  const costume = /^(girl|boy|woman|old-woman|baby)$/.test(last?.name ?? '') && costumeOf(noun.name, noun.brings)
  if (next.relation === 'as' && isPerson && last?.kind === 'person' && !costume) {
    Object.assign(last, { name: noun.name, brings: noun.brings, colour: next.colour ?? last.colour })
    return
  }
  // On their wedding day it is they who marry.
  if (noun.name === 'bridal') result.nouns = result.nouns.filter(({ kind }) => kind !== 'person')
  // A family of bears is no family with a bear.
  if (next.relation === 'of' && last && /^(family|friends|crowd)$/.test(last.name)) {
    result.nouns.pop()
    next = { ...next, relation: last.relation, many: 4, isFamily: last.name === 'family' }
  }
  // A top hat is black; a yellow hat is another one.
  const isBright = noun.name === 'top-hat' && next.colour !== undefined && next.colour !== colours.black
  if (isBright) noun.name = /^(boy|man|old-man)$/.test(last?.name ?? '') ? 'billed-cap' : 'womans-hat'
  // A fish lives in a glass, not in a soup bowl.
  if (noun.name === 'bowl-with-spoon' && next.relation === 'in' && /fish$/.test(last?.name ?? '')) noun.name = 'jar'
  // A red fox is as red as foxes are.
  if (/^(fox|chipmunk|orangutan)$/.test(noun.name) && next.colour === colours.red) next = { ...next, colour: undefined }
  // Nor is a cow: of brown ones people say so.
  if (noun.name === 'cow' && next.colour === colours.red) next = { ...next, colour: '#ee8a2a' }
  // Footballs are black and white.
  if (noun.name === 'soccer-ball' && next.colour) noun.name = 'ball'
  const shade = next.colour === colours.black ? 'dark' : next.colour === colours.white ? 'light' : undefined
  const isSkin = isPerson && !next.tone && shade !== undefined
  result.nouns.push({
    ...(next.isFamily && { isFamily: true }),
    ...{ within: next.within, asleep: next.asleep, mood: next.mood },
    ...{ ...noun, written, relation: next.relation, old: next.old, hair: next.hair },
    ...{ colour: (isSkin ? undefined : next.colour) ?? noun.colour, tone: isSkin ? shade : next.tone },
    ...{
      many: next.many ?? (plural ? 3 : 1),
      size: next.size ?? (isYoung.test(word) ? 0.65 : 1),
      child: (next.size ?? 1) < 1 || word === 'child',
    },
  })
}

/** "Me and my dog", but not "draw me a dog". */
export function readSpeaker(reading: Reading, phrase: Phrase): boolean {
  const { english: word } = phrase
  const one = before(reading)?.english ?? ''
  const isSaid = /^(me|myself)$/.test(word)
    ? !/^(draw|paint|make|give|show|create|let|send|for|to|of|get|with)$/.test(one)
    : word === 'i' && /^(and|&)$/.test(one)
  if (!isSaid) return false
  const partner = lastOf(reading)?.name
  const name = partner === 'man' || (partner !== 'woman' && reading.phrases.length % 2) ? 'woman' : 'man'
  add(reading, english().words.get(name)!, phrase, reading.next)
  return done(reading)
}
