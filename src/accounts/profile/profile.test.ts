/*
 * Tests profiles, template lists and the avatar crop against a fake platform. Each test gets a
 * fresh platform with somebody signed in, changes data through the real functions or directly on
 * the fake server, and then looks at what is stored. The crop tests are mostly plain arithmetic on
 * one picture placed in a 300 by 300 area.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { authService } from '@/accounts/authService'
import {
  averageSquare,
  carrySquare,
  clampSquareIntoImage,
  cropAvatarJpeg,
  firstSquare,
  fitInto,
  resizeSquare,
  squareWithin,
} from '@/accounts/profile/avatarCrop'
import {
  cachedUserProfile,
  invalidateProfileCaches,
  readUserProfile,
  updateProfilePhoto,
  upsertUserProfile,
} from '@/accounts/profile/documents'
import {
  fetchTemplateDocument,
  filterByTemplateStatus,
  keepTemplate,
  readTemplateEntry,
  shortCount,
  templateQuery,
} from '@/accounts/profile/templates'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { fakePlatform } from '@/platform/fake/fakePlatform'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
const uid = () => platform.cloud.auth.user.value!.uid
const stored = (path = '') => platform.cloud.server.documents.read(`users/${uid()}${path}`)

// The environment must be set before signing in, so that the service works on this test's
// platform. Sign-in must finish before a test body runs, because uid() relies on a user being
// there.
beforeEach(async () => {
  platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  await authService().ensureSignedIn()
})

describe('a profile', () => {
  const counts = { followerCount: 0, followingCount: 0, totalLikesReceived: 0 }

  it('begins with its first part and keeps what others wrote', async () => {
    await updateProfilePhoto(new Uint8Array([255, 216, 255]))
    expect(stored()).toMatchObject({ displayName: '', bio: '', hasProfilePhoto: true, schemaVersion: 1, ...counts })
    expect(stored('/profile/photo')).toMatchObject({ base64: '/9j/', mimeType: 'image/jpeg' })
    // Stands for other writers of the same document. The later upsert merges into it, so the token
    // and the count of 3 must survive.
    platform.cloud.server.documents.patch(`users/${uid()}`, { fcm_token: 'abc', followerCount: 3 })
    await upsertUserProfile('Ana', 'Hello')
    expect(stored()).toMatchObject({
      displayName: 'Ana',
      bio: 'Hello',
      hasProfilePhoto: true,
      fcm_token: 'abc',
      followerCount: 3,
    })
  })

  it('refuses what is too long or too large, and strangers before both', async () => {
    await upsertUserProfile('Ana', 'x'.repeat(200))
    await expect(upsertUserProfile('Ana', 'x'.repeat(201))).rejects.toThrow('Bio is too long: 201 chars (max 200).')
    await expect(updateProfilePhoto(new Uint8Array(51_201))).rejects.toThrow('51201 bytes (max 51200)')
    // The size is checked before the transaction starts, so a refused photo leaves nothing behind.
    expect(stored('/profile/photo')).toBeNull()
    await authService().signOut()
    // The bio is too long here as well, but the sign-in is checked first and its error wins.
    await expect(upsertUserProfile('Ana', 'x'.repeat(201))).rejects.toThrow('Login required')
  })

  it('is read strictly, with defaults for what is absent', () => {
    const read = (data: object) => readUserProfile({ id: 'a', data: data as never })
    expect(read({ displayName: 'Ana', followerCount: null })).toMatchObject({
      displayName: 'Ana',
      hasProfilePhoto: false,
      ...counts,
    })
    // 3.5 is no integer, '3' is text, and createdAt is checked although the returned profile
    // leaves it out.
    for (const data of [{ followerCount: 3.5 }, { followerCount: '3' }, { createdAt: 'today' }])
      expect(() => read(data)).toThrow(TypeError)
  })

  it('is read once for all cards of an author, until it changes', async () => {
    const get = vi.spyOn(platform.cloud.documents, 'get')
    // The second call comes before the first read has ended and shares its promise.
    await Promise.all([cachedUserProfile(uid()), cachedUserProfile(uid())])
    expect(get).toHaveBeenCalledTimes(1)
    invalidateProfileCaches(uid())
    await cachedUserProfile(uid())
    expect(get).toHaveBeenCalledTimes(2)
  })
})

it('shows templates by what the moderation says', () => {
  // The position becomes the id. Entry 2 has no status and counts as private along with 3; entry 5
  // differs in case and appears only under 'all'.
  const entries = ['approved', 'pending', undefined, 'private', 'rejected', 'Approved'].map((status, index) =>
    readTemplateEntry({ id: String(index), data: status ? { status } : {} }),
  )
  const shown = (filter: Parameters<typeof filterByTemplateStatus>[0]) =>
    filterByTemplateStatus(filter, entries)
      .map((entry) => entry.id)
      .join('')
  expect([shown('all'), shown('public'), shown('private'), shown('pending'), shown('rejected')]).toEqual([
    '012345',
    '0',
    '23',
    '1',
    '4',
  ])
})

it('keeps a liked template in the list of its person, and counts the like once', async () => {
  const { documents } = platform.cloud
  platform.cloud.server.documents.write('templates/city', { name: 'City', thumbnailR2Url: 'city.webp', snapshot: {} })
  const template = (await fetchTemplateDocument('city'))!
  const liked = async () =>
    (await documents.find(templateQuery(uid(), 'liked'))).map((one) => readTemplateEntry(one).name)
  const likes = () => documents.count('templates/city/likes')
  // Taken beforehand, so that the checks hold whatever the fake already contains.
  const [before, others] = [await liked(), await likes()]
  await keepTemplate('liked', template, true)
  // The like is stored under the person's id, so a repeat overwrites it and the count grows by one
  // only.
  await keepTemplate('liked', template, true)
  expect(await liked()).toEqual(['City', ...before])
  expect(await likes()).toBe(others + 1)
  await keepTemplate('liked', template, false)
  expect([await liked(), await likes()]).toEqual([before, others])
})

// 9999 gives 9.999, still below ten, so it keeps one decimal and rounds to 10.0K. There is no step
// above thousands, hence 1500K.
it.each([
  [0, '0'],
  [999, '999'],
  [1000, '1.0K'],
  [9999, '10.0K'],
  [12345, '12K'],
  [1_500_000, '1500K'],
])('writes %i likes as %s', (count, text) => expect(shortCount(count)).toBe(text))

describe('the square of a photo', () => {
  // The scale is the smaller of 300/4000 and 300/3000, so 0.075; the picture becomes 300 by 225
  // with 37.5 free above and below.
  const image = fitInto({ width: 4000, height: 3000 }, { width: 300, height: 300 })

  it('begins in the middle and stays inside the picture', () => {
    expect(image).toEqual({ left: 0, top: 37.5, width: 300, height: 225 })
    const square = firstSquare(image)
    // The side is 0.7 of the height 225, and the top is 37.5 + (225 - 157.5) / 2.
    expect(square).toEqual({ left: 71.25, top: 71.25, side: 157.5 })
    expect(clampSquareIntoImage({ ...square, left: -40, top: 500 }, image)).toEqual({ left: 0, top: 105, side: 157.5 })
    // Below the corner there is 262.5 - 71.25 = 191.25 of room, less than the 228.75 to its right,
    // so the height limits growth. Shrinking stops at 80.
    expect([resizeSquare(square, 500, image).side, resizeSquare(square, -500, image).side]).toEqual([191.25, 80])
  })

  it('covers the same part after the screen has turned', () => {
    const larger = { left: 10, top: 0, width: 600, height: 450 }
    // Both scales are 2, so the centre (50, 87.5) moves to (110, 100) and the side doubles.
    expect(carrySquare({ left: 0, top: 37.5, side: 100 }, image, larger)).toEqual({ left: 10, top: 0, side: 200 })
  })

  it('is cut to the room that the picture leaves it', () => {
    // Left rounds to 90, which leaves 10 of the 100 columns, and that caps the side.
    expect(squareWithin({ left: 90.4, top: -3, side: 50 }, { width: 100, height: 80 })).toEqual({
      left: 90,
      top: 0,
      side: 10,
    })
  })

  it('becomes a small JPEG of just that part', async () => {
    const data = new Uint8ClampedArray(400 * 300 * 4).fill(255)
    for (let y = 0; y < 300; y++) for (let x = 0; x < 200; x++) data.set([200, 0, 0], (y * 400 + x) * 4)
    // Columns 199 and 200 straddle the edge between red and white: 200 and 255 average 227.5, 0
    // and 255 average 127.5, and the clamped array rounds both up.
    const half = averageSquare({ width: 400, height: 300, data }, { left: 199, top: 0, side: 2 }, 1)
    expect([...half.data]).toEqual([228, 128, 128, 255])
    const jpeg = await cropAvatarJpeg({ width: 400, height: 300, data } as never, { left: 0, top: 0, side: 200 })
    const photo = platform.codec.pixels(await platform.codec.decode(new Blob([new Uint8Array(jpeg)])))
    expect([photo.width, photo.height]).toEqual([200, 200])
    // The square lies wholly in the red half, so green stays near 0; the margin allows for JPEG
    // loss.
    expect(photo.data[1]).toBeLessThan(10)
  })
})
