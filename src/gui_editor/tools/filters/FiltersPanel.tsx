/*
 * Offers the looks listed in a configuration file. Loading one reads its table first and drops the
 * content, so an unreadable file is logged and gives null instead of a look.
 */
import { platform } from '@/app/environment'
import { logError } from '@/app/logging/log'
import { type LoadedLook, LookPanel } from '@/gui_editor/panels/LookPanel'

/** Colour looks of the whole picture. */
export const Panel = () => <LookPanel config="packages/gui_editor/assets/filters/config.json" load={loadTable} />

async function loadTable(path: string): Promise<LoadedLook | null> {
  try {
    await platform().files.blob(path)
    return (strength) => ({ table: { path, strength } })
  } catch (error) {
    logError(`Failed to read .cube file: ${path}`, error)
    return null
  }
}
