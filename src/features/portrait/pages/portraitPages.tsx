/*
 * Builds one of four portrait pages from a feature name and the arguments of its route. The name
 * picks a render function from a table, and each function passes on just those arguments that its
 * page reads. The `ShownResult` that a page works on comes either with the arguments or from the
 * `PortraitFrame` put around it, so the same table serves both cases.
 */
import type { ReactNode } from 'react'
import { AgeChanger } from '@/features/portrait/pages/AgeChanger'
import { ChildMaker } from '@/features/portrait/pages/ChildMaker'
import { FaceSwap } from '@/features/portrait/pages/FaceSwap'
import { LittleFigures } from '@/features/portrait/pages/LittleFigures'
import { PortraitFrame } from '@/generate/PortraitFrame'
import type { ShownResult } from '@/generate/usePortraitRun'
import { useTexts } from '@/l10n/useTexts'

/** What these pages read of their arguments. With `shownResult` another page frames them and keeps their result. */
interface PortraitArguments {
  initialFacePath?: string
  initialFacePath2?: string
  projectDir?: string
  shownResult?: ShownResult
}

/**
 * The keys are the source of `PortraitFeature`: a page added here is a valid feature at once, and
 * the title lookup in `FramedPage` must then find a text for it too.
 */
const views = {
  ageChanger: (shown, { initialFacePath }) => <AgeChanger shown={shown} initialFace={initialFacePath} />,
  futureChild: (shown, { initialFacePath, initialFacePath2 }) => (
    <ChildMaker shown={shown} initialFace={initialFacePath} initialFace2={initialFacePath2} />
  ),
  littleFigures: (shown, { initialFacePath }) => <LittleFigures shown={shown} initialFace={initialFacePath} />,
  faceSwap: (shown, { projectDir }) => <FaceSwap shown={shown} projectDir={projectDir} />,
} as const satisfies Record<string, (shown: ShownResult, args: PortraitArguments) => ReactNode>

type PortraitFeature = keyof typeof views

export const buildPortraitPage = (feature: PortraitFeature, args: PortraitArguments): ReactNode =>
  args.shownResult ? views[feature](args.shownResult, args) : <FramedPage feature={feature} args={args} />

function FramedPage({ feature, args }: { feature: PortraitFeature; args: PortraitArguments }) {
  // Feature names double as text keys. Three titles are found under them in `avatars`; `faceSwap`
  // comes from `common` and is written last, so it wins over a text of the same name.
  const title = { ...useTexts('avatars'), faceSwap: useTexts('common').faceSwap }[feature]
  const isFaceSwap = feature === 'faceSwap'
  return (
    <PortraitFrame title={title} feature={isFaceSwap ? 'faceSwap' : 'avatar'} leadsToResults={!isFaceSwap}>
      {(shown) => views[feature](shown, args)}
    </PortraitFrame>
  )
}
