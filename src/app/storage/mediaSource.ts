import { service } from '@/app/environment'

/**
 * Where pictures and players find a file: a path, or an address when the file stays on its host. The answer comes once
 * the file can be read, so a copy that is due is pulled before. `storage/` enters its own way here.
 */
export const mediaSource = service((): { locate: (path: string) => Promise<string> } => ({
  locate: async (path) => path,
}))
