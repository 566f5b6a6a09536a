/*
 * Asks a person how many photos they mean, or lets them fill two places with photos. Each question
 * first has its remote page checked by a preflight and only then opens a popup; a failed check and
 * a closed popup both end in null. The page gets plain data and sends actions back, while the
 * chosen photos stay in the state of the dialog and reach the page through slot builders.
 */
import { useMemo, useState } from 'react'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { withAlpha } from '@/gui_widgets/theme/color'
import type { AppPalette } from '@/gui_widgets/theme/palette'
import { rootColorScheme, useColorScheme } from '@/gui_widgets/theme/theme'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { textsOf, useTexts } from '@/l10n/useTexts'
import { buildIconSlot } from '@/media/pick/dialogSlots'
import type { FaceMode } from '@/media/pick/mediaPickSpec'
import { fileOf, type PickedFace } from '@/media/pick/pickFace'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'
import { preflightPage, type SlotBuilders } from '@/remote_ui/view/surfaceRequest'

type CommonTexts = ReturnType<typeof textsOf<'common'>>

/**
 * Both the preflight and the dialog take their request from here, so the page that was checked is
 * the page that is shown.
 */
const photoTypePage = (texts: CommonTexts) => ({
  package: 'dialogs',
  page: 'photo_type',
  data: { page: { title: texts.howManyPhotos, onePhoto: texts.onePhoto, twoPhotos: texts.twoPhotos } },
})

/** Asks whether one photo or two are meant; null when the question was closed. */
export async function askPhotoType(): Promise<Exclude<FaceMode, 'none'> | null> {
  if (!(await preflightPage(photoTypePage(textsOf('common'))))) return null
  return (await showAppPopup<'face1' | 'face2'>(<PhotoTypeDialog />, { routeName: 'photo_type' })) ?? null
}

function PhotoTypeDialog() {
  const texts = useTexts('common')
  const close = useClose<FaceMode>()
  const actions = { single: () => close('face1'), double: () => close('face2') }
  return <RemoteSurfaceView {...photoTypePage(texts)} actions={actions} onNothing={close} />
}

/**
 * The place in the pair is the place on the page: 0 is the first photo and 1 the second, and null
 * is one still to be filled.
 */
type Slots = readonly [PickedFace | null, PickedFace | null]
const emptySlots: Slots = [null, null]

/** What the dialog for two photos shows. */
const dialogLayoutData = (slots: Slots, texts: CommonTexts, palette: AppPalette) => ({
  page: {
    title: texts.chooseTwoPhotos,
    photos: slots.map((slot, index) => ({
      index,
      label: texts.photoNumber({ number: index + 1 }),
      filled: slot !== null,
    })),
    ready: slots.every((slot) => slot !== null),
    continuee: texts.continue,
    colors: {
      primaryFixed: palette.accent,
      squareBorder: withAlpha(palette.ink, 0.3),
      disabledLabel: withAlpha(palette.ink, 0.5),
    },
  },
})

const dialogSlotBuilders = (slots: Slots): SlotBuilders => ({
  photo: ({ index }) => {
    // The index comes from the page as an unknown value. One that is no number, or has no filled
    // place, draws nothing.
    const slot = typeof index === 'number' ? slots[index] : undefined
    return slot ? <MediaImage src={fileOf(slot)} fit="cover" width={120} height={120} /> : null
  },
  icon: buildIconSlot,
})

/** Lets a person fill two places, each with its own pick. Null when they left before both were filled. */
export async function askTwoPhotos(pickOne: () => Promise<PickedFace | null>): Promise<PickedFace[] | null> {
  // Checked in the state in which the dialog opens: both places empty, so `ready` is false.
  const data = dialogLayoutData(emptySlots, textsOf('common'), rootColorScheme())
  const request = { package: 'dialogs', page: 'two_photos', data, slots: dialogSlotBuilders(emptySlots) }
  if (!(await preflightPage(request))) return null
  return (await showAppPopup<PickedFace[]>(<TwoPhotoDialog pickOne={pickOne} />, { routeName: 'two_photos' })) ?? null
}

function TwoPhotoDialog({ pickOne }: { pickOne: () => Promise<PickedFace | null> }) {
  const texts = useTexts('common')
  const palette = useColorScheme()
  const close = useClose<PickedFace[]>()
  const [slots, setSlots] = useState(emptySlots)
  // The builders stay the same object until a place changes.
  const builders = useMemo(() => dialogSlotBuilders(slots), [slots])
  const pick = async (index: unknown) => {
    const picked = await pickOne()
    // Works on the slots as they are when the pick ends, so a photo that arrived meanwhile in the
    // other place is kept. Any index but 0 means the second place, and a cancelled pick leaves the
    // old photo.
    if (picked) setSlots(([one, other]) => (index === 0 ? [picked, other] : [one, picked]))
  }
  const actions = {
    pick: ({ index }: Readonly<Record<string, unknown>>) => void pick(index),
    continue: () => {
      // Checked here again, whatever the page allows. The answer follows the places, not the order
      // of picking.
      const [one, other] = slots
      if (one && other) close([one, other])
    },
  }
  const data = dialogLayoutData(slots, texts, palette)
  return (
    <RemoteSurfaceView
      package="dialogs"
      page="two_photos"
      data={data}
      slots={builders}
      actions={actions}
      onNothing={close}
    />
  )
}
