import { canon } from '@server/generator/characters/face'
import { poseOf, toHead } from '@server/generator/portraits/pose'
import { posed } from '@server/generator/render/vector'
import { expect, it } from 'vitest'

it.each([
  [0, 0, 0],
  [35, -10, 20],
  [-50, 25, -30],
])('finds back from a photo to the plain head, turned by %i, %i and %i degrees', (yaw, pitch, roll) => {
  const { to } = posed({ yaw, pitch, roll }, [0, 0, 0])
  const landmarks = Float32Array.from(
    canon.points.flatMap((point) => {
      const [x, y, z] = to(point)
      return [300 + x * 20, 400 - y * 20, -z * 20]
    }),
  )
  const pose = poseOf(landmarks)
  expect(pose.scale).toBeCloseTo(20, 3)
  for (const index of [1, 33, 152, 454]) {
    const [x, y, z] = [landmarks[index * 3]!, landmarks[index * 3 + 1]!, landmarks[index * 3 + 2]!]
    const place = toHead(pose, x, y, (-z - pose.middle[2]) / pose.scale)
    for (const axis of [0, 1, 2] as const) expect(place[axis]).toBeCloseTo(canon.points[index]![axis], 2)
  }
})
