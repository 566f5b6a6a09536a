import { platform } from '@/app/environment'
import { logError } from '@/app/logging/log'
import { readCubeLut } from '@/engine/cubeLut'
import { tableKernel } from '@/engine/gpu/kernelText'
import { type LoadedLook, LookPanel } from '@/gui_editor/panels/LookPanel'

/** Colour looks of the whole picture. */
export const Panel = () => <LookPanel config="packages/gui_editor/assets/filters/config.json" load={loadTable} />

async function loadTable(path: string): Promise<LoadedLook | null> {
  const text = await platform()
    .files.read(path)
    .then((bytes) => new TextDecoder().decode(bytes))
    .catch((error) => logError(`Failed to read .cube file: ${path}`, error))
  const table = text && readCubeLut(text)
  if (!table) return null
  return {
    sample: { table: path },
    effect: 'lut_filter',
    install(still) {
      still.addEffect(tableKernel, 'lut_filter')
      still.setEffectLut('lut_filter', table.values, table.size)
    },
    apply: (vision, strength) => vision.applyColorTable(path, strength),
  }
}
