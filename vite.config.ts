import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { assetList } from './tools/assetList.ts'
import { contentPolicy } from './tools/contentPolicy.ts'
import { homeCode } from './tools/homeCode.ts'
import { keepOldCode } from './tools/keepOldCode.ts'
import { languages } from './tools/languages.ts'
import { logSources } from './tools/logSources.ts'
import { serviceWorker } from './tools/serviceWorker.ts'

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** Where `npm run dev` finds the embedded backend. */
const backend = `http://127.0.0.1:${process.env.TAVIMO_PORT ?? 4180}`

export default defineConfig({
  plugins: [
    logSources(),
    react(),
    homeCode(here('./src')),
    keepOldCode(),
    assetList(here('./public')),
    contentPolicy(),
    languages(here('./src/l10n/texts')),
    serviceWorker(here('./src/platform/browser/serviceWorker.js'), here('./public')),
  ],
  resolve: { alias: { '@': here('./src'), '@server': here('./server') } },
  build: {
    outDir: 'dist/app',
    // The bundled content owns the name "assets".
    assetsDir: 'code',
    target: 'es2022',
    chunkSizeWarningLimit: 1500,
    // A small script would become a "data:" address, from which the page's policy lets none run.
    assetsInlineLimit: (path) => (path.endsWith('.js') ? false : undefined),
    // A busy machine is no fault of the project.
    rolldownOptions: { checks: { bundlerTimings: false } },
  },
  worker: { format: 'es' },
  // Imported by workers or on first use: without this list the page would reload then.
  optimizeDeps: {
    include: [
      '@litertjs/core',
      'mediabunny',
      'onnxruntime-web/wasm',
      '@mediabunny/aac-encoder',
      '@shiguredo/rnnoise-wasm',
      'signalsmith-stretch',
      'lottie-web/build/player/lottie_light',
      'libheif-js/wasm-bundle',
    ],
  },
  server: {
    host: '127.0.0.1',
    // As the backend sends it with the built app.
    headers: { 'document-isolation-policy': 'isolate-and-credentialless' },
    proxy: {
      '/v1': { target: backend, ws: true },
      '/cdn': backend,
      // As an object it keeps the page's own host, which the backend compares with the page that calls.
      '/__/': { target: backend },
    },
  },
})
