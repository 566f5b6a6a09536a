/*
 * Describes the feature together with its page. Opening a project resets the navigation to that
 * page with the folder as a parameter, which projectNamed then turns into the page's prop.
 */
import type { FeatureModule } from '@/app/features'
import { resetToPage } from '@/app/routing/pages'
import { contentRoot } from '@/app/storage/storageRoot'
import { parallaxTools } from '@/gui_parallax/parallaxTools'
import { projectNamed } from '@/projects/projectFolder'

export const parallaxModule: FeatureModule = {
  key: 'parallax',
  tools: parallaxTools,
  projects: {
    parallax: {
      name: 'common.parallax',
      oldNames: ['plx_view'],
      setApart: true,
      open: async (projectDir) => void resetToPage('page_parallax', { projectDir }),
    },
  },
  pages: {
    page_parallax: async ({ projectDir }) => {
      // Imported when the page is asked for, so its code does not load with the module.
      const { ParallaxPage } = await import('@/gui_parallax/ParallaxPage')
      return <ParallaxPage projectDir={projectNamed(projectDir)} />
    },
  },
  storageRoots: [contentRoot('packages/gui_parallax/assets/')],
}
