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
  const hook = files.bundled(hookPath) ? { hook: hookPath } : {}
  try {
    await files.blob(path)
    return (strength) => ({ effect: { path, ...hook, strength } })
  } catch (error) {
    logWarning(`Failed to load asset: ${path}`, error)
    return null
  }
}
