import type { Plugin } from 'vite'

/**
 * Names what the built page may run and load, so that a text that somebody smuggles in stays a text. Workers bring rules of
 * their own: they only run the app's code. The development server puts scripts into the page and goes without.
 */
export function contentPolicy(): Plugin {
  let policy = ''
  return {
    name: 'content-policy',
    apply: 'build',
    configResolved({ env }) {
      const hosts = [env.VITE_CONTENT_HOST, env.VITE_TEMPLATE_HOST].filter((host) => host?.startsWith('http'))
      policy = policyOf(env.VITE_FIREBASE_PROJECT_ID ? ['https:'] : hosts, Boolean(env.VITE_FIREBASE_PROJECT_ID))
    },
    transformIndexHtml: () => [
      {
        tag: 'meta',
        attrs: { 'http-equiv': 'content-security-policy', content: policy },
        injectTo: 'head-prepend',
      },
    ],
  }
}

/** `hosts` are those of the content; a cloud project signs addresses of any host, and its sign-in brings a script. */
function policyOf(hosts: string[], hasCloudProject: boolean): string {
  const own = ["'self'", 'blob:', 'data:', ...hosts]
  const sources = {
    'default-src': ["'self'"],
    'script-src': [
      "'self'",
      "'wasm-unsafe-eval'",
      ...(hasCloudProject ? ['https://apis.google.com', 'https://www.googletagmanager.com'] : []),
    ],
    'worker-src': ["'self'", 'blob:'],
    // Styles are set on single elements everywhere.
    'style-src': ["'self'", "'unsafe-inline'"],
    'img-src': own,
    'media-src': own,
    'font-src': own,
    // Not every browser counts a socket to the page's own host as its own.
    'connect-src': [...own, 'ws:', 'wss:'],
    // Web pages inside the app are shown without any rights.
    'frame-src': ['http:', 'https:'],
    'object-src': ["'none'"],
    'base-uri': ["'none'"],
    'form-action': ["'self'"],
  }
  return Object.entries(sources)
    .map(([name, list]) => [name, ...list].join(' '))
    .join('; ')
}
