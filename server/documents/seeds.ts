/*
 * Fills the document store with a fixed set of starter templates, one like for each of them and
 * the account they belong to. Every entry is looked up before it is written, so a repeated run
 * leaves stored templates as they are and adds only absent ones. The key of an entry serves as
 * document id, as picture name and, through its position, as the source of its date.
 */
import type { Documents } from '@server/documents/documents'
import { wireTime } from '@/platform/cloud/wire'

const studio = 'tavimo_studio'
/**
 * Months count from zero here, so this is 15 January 2026 in UTC.
 */
const madeMs = Date.UTC(2026, 0, 15)
const dayMs = 86_400_000

interface Template {
  name: string
  description: string
  category: string
  tags: string[]
  seconds: number
  /** How many videos, pictures and texts a person puts in. */
  slots: [videos: number, pictures: number, texts: number]
}

/** The starter templates. Their pictures lie in assets/templates/ under the same names. */
const starterTemplates: Record<string, Template> = {
  golden_hour: {
    name: 'Golden hour',
    description: 'Warm evening light over rolling hills at sunset',
    category: 'travel',
    tags: ['sunset', 'warm', 'slow'],
    seconds: 12,
    slots: [3, 0, 1],
  },
  city_lights: {
    name: 'City lights',
    description: 'A city skyline at night with glowing windows',
    category: 'travel',
    tags: ['night', 'city', 'fast'],
    seconds: 9,
    slots: [4, 0, 1],
  },
  first_snow: {
    name: 'First snow',
    description: 'Snow falling on a quiet forest in winter',
    category: 'seasons',
    tags: ['winter', 'calm'],
    seconds: 15,
    slots: [2, 2, 1],
  },
  sea_breeze: {
    name: 'Sea breeze',
    description: 'Waves on a sunny beach under a blue sky',
    category: 'travel',
    tags: ['summer', 'sea'],
    seconds: 10,
    slots: [3, 1, 0],
  },
  mountain_air: {
    name: 'Mountain air',
    description: 'High mountains in the clear light of the morning',
    category: 'travel',
    tags: ['mountains', 'wide'],
    seconds: 14,
    slots: [3, 0, 2],
  },
  desert_road: {
    name: 'Desert road',
    description: 'Desert dunes under a hot orange sky',
    category: 'travel',
    tags: ['desert', 'warm'],
    seconds: 11,
    slots: [2, 1, 1],
  },
}

/**
 * String keys like these keep the order of the literal. An entry put in between moves the dates of
 * those after it, though only where they are not stored yet.
 */
const order = Object.keys(starterTemplates)
const picture = (id: string) => `assets/templates/${id}.webp`

export function seedTemplates(documents: Documents): void {
  for (const [id, template] of Object.entries(starterTemplates)) {
    // A renamed key is not found here, so it would be stored as a second template beside the old
    // one.
    if (documents.read(`templates/${id}`)) continue
    const time = timeOf(id)
    // Pictures come second, as in the tuple: golden_hour with [3, 0, 1] gets three videos, no
    // picture and one text.
    const [slotCountVideo, slotCountImageOverlay, slotCountText] = template.slots
    documents.write(`templates/${id}`, {
      schemaVersion: 1,
      authorUserId: studio,
      name: template.name,
      description: template.description,
      tags: template.tags,
      category: template.category,
      createdAt: time,
      lastEditedAt: time,
      published: true,
      deleted: false,
      likeCount: 1,
      useCount: 0,
      totalDurationSec: template.seconds,
      canvasWidth: 1080,
      canvasHeight: 1920,
      aspectRatio: '9:16',
      slotCountVideo,
      slotCountText,
      slotCountImageOverlay,
      thumbnailR2Url: picture(id),
      snapshot: {},
    })
    // This is the one like that likeCount starts with; the two have to agree.
    documents.write(`templates/${id}/likes/${studio}`, { likedAt: time })
  }
  if (!documents.read(`users/${studio}`))
    documents.write(`users/${studio}`, { displayName: 'Tavimo Studio', bio: 'Templates to begin with' })
}

/**
 * One day apart for each position, so that sorting by date has no ties: first_snow has index 2 and
 * gets 17 January.
 */
const timeOf = (id: string) => wireTime(madeMs + order.indexOf(id) * dayMs)
