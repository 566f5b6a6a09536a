import type { FeatureModule } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { contentRoot } from '@/app/storage/storageRoot'

// biome-ignore format: a table
const jobKinds: readonly JobKind[] = [
  'alter', 'beautify', 'colorize', 'colorsBend', 'crop', 'cut', 'dress', 'enhance', 'eraser', 'eye', 'faceBlur',
  'faceSwap', 'filters', 'geometry', 'glass', 'hairVariant', 'lighting', 'makeUp', 'move', 'outPaint', 'sculpt',
  'skyPaint', 'teethWhiten', 'textEraser', 'tune', 'variations',
]

export const collageModule: FeatureModule = {
  key: 'collage',
  contributions: { jobKinds, features: ['collage'] },
  storageRoots: [contentRoot('packages/gui_collage/assets/')],
}
