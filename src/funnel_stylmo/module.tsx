/*
 * Registers the try-on with the app: its tools, its kind of project, its pages and its asset root.
 * The page loaders narrow loose route arguments and import their page only when its route is
 * opened. Arguments that lead nowhere are logged and answered with null in place of an element. A
 * project that is opened draws nothing itself but resets the route to one of these pages.
 */
import type { FeatureModule } from '@/app/features'
import { logError } from '@/app/logging/log'
import { type RouteArguments, resetToPage } from '@/app/routing/pages'
import { contentRoot } from '@/app/storage/storageRoot'
import { isLookCategory } from '@/funnel_stylmo/looks/look'
import { stylmoTools } from '@/funnel_stylmo/stylmoTools'
import { intentNamed, tryOnState } from '@/funnel_stylmo/tryOnState'
import { readProjectConfig } from '@/projects/projectFolder'

/**
 * Read off the shell's own props, so a tab renamed there fails to compile here. It is a type only
 * and loads nothing.
 */
type Tab = NonNullable<React.ComponentProps<typeof import('@/funnel_stylmo/FunnelShell')['FunnelShell']>['first']>

/**
 * Three page names share one shell and differ only in the tab that is bound here. A missing
 * isFull, or the text "true", counts as false.
 */
const shell =
  (first: Tab) =>
  async ({ isFull }: RouteArguments) => {
    const { FunnelShell } = await import('@/funnel_stylmo/FunnelShell')
    return <FunnelShell first={first} isFull={isFull === true} />
  }

/** A link can name anything: what leads nowhere opens nothing. */
const refused = (page: string, detail: string): null => {
  const text = `Stylmo: /${page} pushed with ${detail}`
  logError(text, new Error(text))
  return null
}

export const stylmoModule: FeatureModule = {
  key: 'stylmo',
  tools: stylmoTools,
  projects: {
    stylmo: {
      name: 'stylmo.styleTryOn',
      open: async (projectDir) => {
        const batch = (await readProjectConfig(projectDir))?.batch
        // A batch in the project's config wins; without one, or without a config, the folder goes
        // to the editor.
        void (batch
          ? resetToPage('page_stylmo_batch_result', { batch })
          : resetToPage('page_stylmo_editor', { projectDir }))
      },
    },
  },
  pages: {
    page_stylmo_home: shell('home'),
    page_stylmo_ai_lab: shell('aiLab'),
    page_stylmo_my_looks: shell('myLooks'),
    page_stylmo_listing: async ({ area }) => {
      if (!isLookCategory(area)) return refused('page_stylmo_listing', `unknown area "${area}"`)
      const { ListingPage } = await import('@/funnel_stylmo/pages/ListingPage')
      return <ListingPage category={area} />
    },
    page_stylmo_style_upload: async ({ area, itemId }) => {
      if (!isLookCategory(area)) return refused('page_stylmo_style_upload', `unknown area "${area}"`)
      // The page and the catalogue's code load side by side; the entries themselves can only be
      // loaded after that.
      const [{ StyleUploadPage }, { loadStyleCatalogue, selectionsNamed }] = await Promise.all([
        import('@/funnel_stylmo/pages/StyleUploadPage'),
        import('@/funnel_stylmo/looks/catalogue'),
      ])
      // One id goes in, so the first selection is the one wanted. With no match it is undefined,
      // and the page is refused.
      const [selection] = selectionsNamed([String(itemId)], area, await loadStyleCatalogue(area))
      return selection ? (
        <StyleUploadPage selection={selection} />
      ) : (
        refused('page_stylmo_style_upload', `no item "${itemId}"`)
      )
    },
    page_stylmo_upload: async ({ intent }) => {
      // Set before the page exists, because UploadPage takes its intent from the shared state and
      // not from a prop.
      tryOnState().setIntent(intentNamed(intent))
      const { UploadPage } = await import('@/funnel_stylmo/pages/UploadPage')
      return <UploadPage />
    },
    page_stylmo_analyzing: async () => {
      const { AnalyzingPage } = await import('@/funnel_stylmo/analysis/AnalyzingPage')
      return <AnalyzingPage />
    },
    page_stylmo_face_result: async () => {
      const { FaceResultPage } = await import('@/funnel_stylmo/analysis/ResultPages')
      return <FaceResultPage />
    },
    page_stylmo_skin_result: async () => {
      const { SeasonResultPage } = await import('@/funnel_stylmo/analysis/ResultPages')
      return <SeasonResultPage />
    },
    page_stylmo_editor: async (args) => (await import('@/funnel_stylmo/openEditor')).openEditor(args),
    page_stylmo_batch_result: async ({ batch }) => {
      if (typeof batch !== 'string') return refused('page_stylmo_batch_result', 'no batch')
      const { BatchResultPage } = await import('@/funnel_stylmo/batch/BatchResultPage')
      return <BatchResultPage batch={batch} />
    },
  },
  storageRoots: [contentRoot('packages/funnel_stylmo/assets/')],
}
