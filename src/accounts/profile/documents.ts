import { authService } from '@/accounts/authService'
import { platform, service } from '@/app/environment'
import { LoginRequiredException } from '@/app/errors'
import { logInfo } from '@/app/logging/log'
import type { DataValue, Doc, Transaction, Write } from '@/platform/cloud/documents'

/** What others see of a person. */
export interface UserProfile {
  displayName?: string
  bio?: string
  hasProfilePhoto: boolean
  followerCount: number
  followingCount: number
  totalLikesReceived: number
}

export interface ProfilePhoto {
  /** A JPEG as Base64 text. */
  base64: string
}

export const longestBio = 200
export const mostPhotoBytes = 51_200

export const profilePath = (uid: string): string => `users/${uid}`
export const profilePhotoPath = (uid: string): string => `users/${uid}/profile/photo`

const kinds = {
  text: (value: DataValue): value is string => typeof value === 'string',
  flag: (value: DataValue): value is boolean => typeof value === 'boolean',
  integer: (value: DataValue): value is number => Number.isInteger(value),
  number: (value: DataValue): value is number => typeof value === 'number',
  time: (value: DataValue): value is Date => value instanceof Date,
}
type Kinds = { text: string; flag: boolean; integer: number; number: number; time: Date }

/** Reads the fields of a document. An absent one is nothing; one of another kind is a damaged document, never a guess. */
export function fieldsOf({ id, data }: Doc) {
  return <K extends keyof Kinds>(name: string, kind: K): Kinds[K] | undefined => {
    const value = data[name]
    if (value === undefined || value === null) return undefined
    if (!kinds[kind](value)) throw new TypeError(`"${name}" of the document ${id} is no ${kind}`)
    return value as Kinds[K]
  }
}

export function readUserProfile(document: Doc): UserProfile {
  const field = fieldsOf(document)
  for (const name of ['createdAt', 'lastEditedAt']) field(name, 'time')
  field('schemaVersion', 'integer')
  return {
    displayName: field('displayName', 'text'),
    bio: field('bio', 'text'),
    hasProfilePhoto: field('hasProfilePhoto', 'flag') ?? false,
    followerCount: field('followerCount', 'integer') ?? 0,
    followingCount: field('followingCount', 'integer') ?? 0,
    totalLikesReceived: field('totalLikesReceived', 'integer') ?? 0,
  }
}

export function readProfilePhoto(document: Doc): ProfilePhoto {
  const field = fieldsOf(document)
  field('mimeType', 'text')
  field('updatedAt', 'time')
  return { base64: field('base64', 'text') ?? '' }
}

/** Writes the name and bio of whoever is signed in. */
export async function upsertUserProfile(displayName: string, bio: string): Promise<void> {
  const uid = signedInId()
  if (bio.length > longestBio) throw new RangeError(`Bio is too long: ${bio.length} chars (max ${longestBio}).`)
  await editProfile(uid, { displayName, bio })
  // A person has one name, whoever shows it.
  await platform().cloud.auth.rename(displayName)
  logInfo(`User profile upserted: ${uid}`)
}

/** How the signed-in person is called. A profile may be older than the name of its account. */
export const ownName = (profile: UserProfile | null): string =>
  authService().currentUser?.displayName || profile?.displayName || ''

/** The name that somebody signs up with also takes the place of the one that they had as a guest. */
export const renameProfile = (displayName: string): Promise<void> => editProfile(signedInId(), { displayName })

/** Writes the photo of whoever is signed in. */
export async function updateProfilePhoto(jpeg: Uint8Array): Promise<void> {
  const uid = signedInId()
  if (jpeg.length > mostPhotoBytes)
    throw new RangeError(
      `Profile photo is too large: ${jpeg.length} bytes (max ${mostPhotoBytes}). Resize before uploading.`,
    )
  const photo: Write = { base64: toBase64(jpeg), mimeType: 'image/jpeg', updatedAt: { change: 'now' } }
  await editProfile(uid, { hasProfilePhoto: true }, (transaction) => transaction.set(profilePhotoPath(uid), photo))
  logInfo(`User profile photo updated: ${uid} (${jpeg.length} bytes)`)
}

function signedInId(): string {
  const uid = authService().currentUser?.uid
  if (!uid) throw new LoginRequiredException()
  return uid
}

const newProfile: Write = {
  displayName: '',
  bio: '',
  hasProfilePhoto: false,
  createdAt: { change: 'now' },
  schemaVersion: 1,
  followerCount: 0,
  followingCount: 0,
  totalLikesReceived: 0,
}

/** Changes a profile, or makes it. The document may exist for other reasons: what else it holds stays. */
function editProfile(uid: string, changes: Write, more: (transaction: Transaction) => void = () => {}): Promise<void> {
  return platform().cloud.documents.transact(async (transaction) => {
    const old = await transaction.get(profilePath(uid))
    more(transaction)
    const lastEditedAt = { change: 'now' } as const
    if (old) transaction.set(profilePath(uid), { ...changes, lastEditedAt }, true)
    else transaction.set(profilePath(uid), { ...newProfile, ...changes, lastEditedAt })
  })
}

export const toBase64 = (bytes: Uint8Array): string =>
  btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''))

// Cards of one author share one read.
const authors = service(() => ({
  profiles: new Map<string, Promise<UserProfile | null>>(),
  photos: new Map<string, Promise<ProfilePhoto | null>>(),
}))

function shared<T>(
  reads: Map<string, Promise<T | null>>,
  uid: string,
  path: string,
  read: (document: Doc) => T,
): Promise<T | null> {
  let found = reads.get(uid)
  if (!found) {
    found = platform()
      .cloud.documents.get(path)
      .then((document) => document && read(document))
    reads.set(uid, found)
    // The next view tries again.
    found.catch(() => reads.delete(uid))
  }
  return found
}

export const cachedUserProfile = (uid: string): Promise<UserProfile | null> =>
  shared(authors().profiles, uid, profilePath(uid), readUserProfile)
export const cachedProfilePhoto = (uid: string): Promise<ProfilePhoto | null> =>
  shared(authors().photos, uid, profilePhotoPath(uid), readProfilePhoto)

/** After a change: whoever shows this person reads them anew. */
export function invalidateProfileCaches(uid: string): void {
  authors().profiles.delete(uid)
  authors().photos.delete(uid)
}
