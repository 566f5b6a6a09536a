import type { Documents } from '@server/documents/documents'

/**
 * Whatever a guest likes, saved, paid for good and told about themselves joins the account. What the account has itself
 * stays.
 */
export function handOverProfile(
  documents: Pick<Documents, 'pathsOf' | 'read' | 'write'>,
  from: string,
  into: string,
): void {
  for (const path of documents.pathsOf(from)) {
    const segments = path.split('/')
    if (segments[0] !== 'users' && segments[2] !== 'likes' && segments[2] !== 'receipts') continue
    const target = segments.map((segment, index) => (index % 2 === 1 && segment === from ? into : segment)).join('/')
    const own = Object.entries(documents.read(target) ?? {}).filter(([, value]) => value)
    documents.write(target, { ...documents.read(path), ...Object.fromEntries(own) })
    documents.write(path, null)
  }
}
