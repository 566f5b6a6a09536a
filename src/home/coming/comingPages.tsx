import type { EntranceName } from '@/app/features'
import { navigator } from '@/app/routing/navigator'
import { type PageId, pageIds } from '@/app/routing/pageId'
import { pageRegistry, type RouteArguments, registerPageBuilder } from '@/app/routing/pages'
import type { ComingFeature } from '@/home/coming/ComingPage'

/** What a page will be about. */
function featureOf(name: PageId | EntranceName, args: RouteArguments = {}): ComingFeature {
  if (name.startsWith('page_editor'))
    return 'imagePathsIn' in args ? 'collage' : args.isVideo ? 'cutVideo' : 'editPhoto'
  if (name.startsWith('page_stylmo')) return 'stylmo'
  if (name.includes('aivideofilter')) return 'aiVideo'
  if (name.includes('motion')) return 'motion'
  if (name === 'page_parallax') return 'parallax'
  if (name === 'vintageCamera') return 'oldCam'
  return 'other'
}

const contentOf = async (feature: ComingFeature) => {
  const { ComingPage } = await import('@/home/coming/ComingPage')
  return <ComingPage feature={feature} />
}

export async function showComingPage(name: EntranceName): Promise<void> {
  const content = await contentOf(featureOf(name))
  void navigator().push({ name, kind: 'page', content })
}

/** Gives every page that no feature builds yet one that tells what it will be. Runs after all features have entered theirs. */
export function registerComingPages(): void {
  for (const id of pageIds)
    if (id !== 'page_splash' && !pageRegistry().has(id))
      registerPageBuilder(id, (args) => contentOf(featureOf(id, args)))
}
