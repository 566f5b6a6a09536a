/*
 * Rewrites the imports of the four log functions, so that a module gets them from `logFor`, called
 * with its file name without folder or extension. It runs before other plugins, while the import
 * still stands as it was written.
 */
import { basename, extname } from 'node:path'
import type { Plugin } from 'vite'

const logImport = /import \{([^}]*)\} from '@\/app\/logging\/log'/g
const ways = ['logDebug', 'logInfo', 'logWarning', 'logError']

/** Bundles have no source files any more, so each module that logs gets its own name at build time. */
export function logSources(): Plugin {
  return {
    name: 'log-sources',
    enforce: 'pre',
    transform(code, id) {
      // An id can carry a query, which would hide the extension from the test below.
      const path = id.split('?')[0]!
      if (!/\.tsx?$/.test(path) || path.includes('node_modules')) return
      const named = code.replace(logImport, (_whole, list: string) => {
        const names = list.split(',').map((name) => name.trim())
        const own = names.filter((name) => ways.includes(name))
        const others = names.filter((name) => name && !ways.includes(name))
        const source = basename(path, extname(path))
        if (!own.length) return _whole
        return `import { ${['logFor as logsOfThisFile', ...others].join(', ')} } from '@/app/logging/log'; const { ${own.join(', ')} } = logsOfThisFile('${source}')`
      })
      // Undefined tells Vite that the module is unchanged.
      return named === code ? undefined : { code: named, map: null }
    },
  }
}
