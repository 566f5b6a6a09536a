import { platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { type LoadedLook, LookPanel } from '@/gui_editor/panels/LookPanel'

/** Effects that draw something into the picture, such as grain or light. */
export const Panel = () => <LookPanel config="packages/gui_editor/assets/effects/config.json" load={loadEffect} />

async function loadEffect(item: string): Promise<LoadedLook | null> {
  // Older lists name the file of another system, which has its sibling here.
  const path = item.replace('/metal/', '/glsl/').replace('.metal', '.glsl')
  const hookPath = path.replace('/glsl/', '/').replace('.glsl', '.hook')
  const { files } = platform()
  const textOf = async (file: string) => new TextDecoder().decode(await files.read(file))
  try {
    const effect = { shader: await textOf(path), hook: files.bundled(hookPath) ? await textOf(hookPath) : undefined }
    return {
      sample: effect,
      effect: 'image_effect',
      install: (still) => still.addEffect(effect.shader, 'image_effect', effect.hook),
      apply: (vision, strength) => vision.applyEffect(effect, strength / 100),
    }
  } catch (error) {
    logWarning(`Failed to load asset: ${path}`, error)
    return null
  }
}
