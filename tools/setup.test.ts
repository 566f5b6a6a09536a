/*
 * Sets up a small imitation of the packages folder in a temporary place, lets keepOwnPrograms
 * loose on it and looks at which files are left. The paths to keep are built from this machine's
 * platform and processor, because the function decides by these.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, it } from 'vitest'
import { keepOwnPrograms } from './setup.mjs'

it('removes programs for other systems and for graphics cards, and nothing that runs here', () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavimo-packages-'))
  const programs = 'onnxruntime-node/bin/napi-v6'
  const own = [
    `${programs}/${process.platform}/${process.arch}/runtime.node`,
    'onnxruntime-web/dist/ort.wasm.bundle.min.mjs',
    'onnxruntime-web/dist/ort-wasm-simd-threaded.wasm',
  ]
  // The right system with another processor, another system with the right processor, and a build
  // for graphics cards.
  const foreign = [
    `${programs}/${process.platform}/mips/runtime.node`,
    `${programs}/aix/${process.arch}/runtime.node`,
    'onnxruntime-web/dist/ort-wasm-simd-threaded.jsep.wasm',
  ]
  for (const path of [...own, ...foreign]) {
    mkdirSync(join(folder, dirname(path)), { recursive: true })
    writeFileSync(join(folder, path), '')
  }
  keepOwnPrograms(folder)
  expect([...own, ...foreign].filter((path) => existsSync(join(folder, path)))).toEqual(own)
  rmSync(folder, { recursive: true })
})
