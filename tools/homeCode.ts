import type { Plugin } from 'vite'

const entry = '/startup/main.tsx'
const home = '/home/HomePage.tsx'

type ModuleInfo = (id: string) => { readonly importedIds: readonly string[] } | null

/** What the page asks for beside the start: home, and what plays the animation before it. */
const ahead = ['home', 'lottie_light']

const link = (file: string, attrs: Record<string, string>) => ({
  tag: 'link',
  injectTo: 'head' as const,
  attrs: { ...attrs, crossorigin: true, href: `/${file}` },
})

/** Everything that a module imports, directly and through others. */
function importsOf(start: string, infoOf: ModuleInfo): ReadonlySet<string> {
  const found = new Set([start])
  for (const id of found) for (const next of infoOf(id)?.importedIds ?? []) found.add(next)
  return found
}

/**
 * Puts the code of the start into one file and what home needs beyond it into another, and lets the page ask for both at
 * once. Left to themselves the parts that home shares with other pages would be fifty files, asked for only after the
 * start has run.
 */
export function homeCode(source: string): Plugin {
  let parts: { readonly start: ReadonlySet<string>; readonly home: ReadonlySet<string> } | undefined
  return {
    name: 'home-code',
    apply: 'build',
    config: () => ({
      build: {
        rolldownOptions: {
          output: {
            codeSplitting: {
              // Each of the two sets is whole, and the start imports nothing of home.
              includeDependenciesRecursively: false,
              groups: [
                {
                  name(id, context) {
                    const infoOf: ModuleInfo = (one) => context.getModuleInfo(one)
                    parts ??= { start: importsOf(source + entry, infoOf), home: importsOf(source + home, infoOf) }
                    return parts.start.has(id) ? 'start' : parts.home.has(id) ? 'home' : null
                  },
                },
              ],
            },
          },
        },
      },
    }),
    transformIndexHtml: {
      order: 'post',
      handler(_html, { bundle = {} }) {
        const chunks = Object.values(bundle).flatMap((file) => (file.type === 'chunk' ? file : []))
        return ahead.flatMap((name) => {
          const chunk = chunks.find((one) => one.name === name)
          if (!chunk) throw new Error(`The build has no file "${name}", which the first page needs`)
          const styles = [...(chunk.viteMetadata?.importedCss ?? [])]
          return [
            link(chunk.fileName, { rel: 'modulepreload' }),
            ...styles.map((file) => link(file, { rel: 'preload', as: 'style' })),
          ]
        })
      },
    },
  }
}
