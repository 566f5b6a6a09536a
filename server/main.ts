import { generatorArgument } from '@server/jobs/generatorPool'

// The same bundle serves as the generator's processes, which load only what they need.
const [, , role, otherGenerator = ''] = process.argv
if (role === generatorArgument)
  await import('@server/jobs/worker').then(({ serveGenerator }) => serveGenerator(otherGenerator))
else await import('@server/start').then(({ start }) => start(new URL(import.meta.url)))
