import { splitPath } from '@server/documents/paths'
import { textOf } from '@server/values'
import { isMap, timeOf, type WireMap } from '@/platform/cloud/wire'
import { PlatformError } from '@/platform/errors'

const counters = ['followerCount', 'followingCount', 'totalLikesReceived']
const publicProfile = ['displayName', 'bio', 'hasProfilePhoto', ...counters]

/** What one kind of document allows. Whatever is not said here is refused. */
interface Rule {
  /** The fields that this caller sees; null when the document reads as missing. */
  read?(caller: string, owner: string, fields: WireMap): WireMap | null
  list?(caller: string, owner: string): boolean
  /** The fields to keep after a write; null deletes the document. */
  write?(caller: string, owner: string, before: WireMap | null, after: WireMap | null, id: string): WireMap | null
  /** Checks a new document that gets its id from the server. */
  add?(caller: string, fields: WireMap): void
}

const denied = () => new PlatformError('permission-denied', 'This account may not do that')
const ownerOnly = (caller: string, owner: string) => {
  if (caller !== owner) throw denied()
}
const readByOwner = (caller: string, owner: string, fields: WireMap) => {
  ownerOnly(caller, owner)
  return fields
}
const readByAll = (_caller: string, _owner: string, fields: WireMap) => fields
const writeByOwner: Rule['write'] = (caller, owner, _before, after) => {
  ownerOnly(caller, owner)
  return after
}
const record: Rule = {
  add: (caller, fields) => ownerOnly(caller, textOf(fields.userId)),
}

/** By the collection names of the path; the owner is the stored one, else the first document's id. */
const rules: Record<string, Rule> = {
  jobs: {
    read: (caller, owner, fields) => (caller === owner ? fields : null),
    add(caller, fields) {
      if (fields.status !== 0 || ownerOfJob(fields) !== caller) throw denied()
    },
  },
  users: {
    read: (caller, owner, fields) =>
      caller === owner
        ? fields
        : Object.fromEntries(publicProfile.filter((key) => key in fields).map((key) => [key, fields[key]!])),
    write(caller, owner, before, after) {
      ownerOnly(caller, owner)
      // The counters tell about other people's doing: no write of the app moves them.
      for (const key of counters) if (after && (after[key] ?? 0) !== (before?.[key] ?? 0)) throw denied()
      return after
    },
  },
  'users/profile': {
    read: readByAll,
    write: writeByOwner,
  },
  'users/publishedTemplates': { read: readByOwner, list: (caller, owner) => caller === owner },
  'users/savedTemplates': { read: readByOwner, list: (caller, owner) => caller === owner, write: writeByOwner },
  'users/likedTemplates': { read: readByOwner, list: (caller, owner) => caller === owner, write: writeByOwner },
  templates: { read: readByAll, list: () => true },
  'templates/likes': {
    read: readByAll,
    list: () => true,
    /** One like for each account, under its own name. */
    write(caller, _template, _before, after, id) {
      ownerOnly(caller, id)
      return after && { likedAt: timeOf(after.likedAt) === null ? null : after.likedAt! }
    },
  },
  /** Only the server's functions and its jobs move credits. */
  userCredit: { read: readByOwner },
  reports: record,
  feedback: record,
}

function ruleFor(segments: string[]): Rule {
  const rule = rules[segments.filter((_, index) => index % 2 === 0).join('/')]
  if (!rule || (segments[2] === 'profile' && segments[3] !== 'photo')) throw denied()
  return rule
}

function ownerOfJob(fields: WireMap): string | null {
  const owner = isMap(fields.metadata_in) ? fields.metadata_in.user_id : null
  return typeof owner === 'string' && owner ? owner : null
}

/** Whose account takes the document with it when it is deleted. */
export function ownerOf(path: string, fields: WireMap): string | null {
  const [collection, id, , member] = path.split('/')
  if (collection === 'jobs') return ownerOfJob(fields)
  if (collection === 'reports' || collection === 'feedback') return textOf(fields.userId)
  return collection === 'templates' ? (member ?? null) : id! // a template outlives everybody, a like does not
}

export function fieldsFor(
  caller: string,
  path: string,
  fields: WireMap | null,
  owner: string | null = fields && ownerOf(path, fields),
): WireMap | null {
  const segments = splitPath(path, 'document')
  const rule = ruleFor(segments)
  if (!rule.read) throw denied()
  // Asked also about a missing document: only those who could read it learn that it is missing.
  const seen = rule.read(caller, owner ?? segments[1]!, fields ?? {})
  return fields && seen
}

export function checkList(caller: string, collection: string): void {
  const segments = splitPath(collection, 'collection')
  if (!ruleFor(segments).list?.(caller, segments[1] ?? '')) throw denied()
}

export function checkWrite(
  caller: string,
  path: string,
  before: WireMap | null,
  after: WireMap | null,
): WireMap | null {
  const segments = splitPath(path, 'document')
  const rule = ruleFor(segments)
  if (!rule.write) throw denied()
  return rule.write(caller, segments[1]!, before, after, segments.at(-1)!)
}

export function checkAdd(caller: string, collection: string, fields: WireMap): void {
  const rule = ruleFor(splitPath(collection, 'collection'))
  if (!rule.add) throw denied()
  rule.add(caller, fields)
}
