import type { JobKind } from '@/app/jobKind'
import { navigator } from '@/app/routing/navigator'
import { type FramePhoto, withPhoto } from '@/gui_collage/layout/collage'
import type { CollageSession } from '@/gui_collage/session/CollageSession'
import { findFaces } from '@/gui_collage/session/findFaces'
import { addFramePhoto } from '@/gui_collage/session/projectPhotos'
import { EditorPage } from '@/gui_editor/EditorPage'
import { EditSession } from '@/gui_editor/session/EditSession'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { getImage } from '@/media/pick/mediaPicker'

/** What the photo editor offers for one photo of a collage. */
const collageEditorTools: readonly JobKind[] = [
  'cut',
  'move',
  'faceBlur',
  'crop',
  'variations',
  'sculpt',
  'makeUp',
  'lighting',
  'eye',
  'teethWhiten',
  'geometry',
  'tune',
  'filters',
  'colorsBend',
]

async function putInto(session: CollageSession, frame: number, picture: string, edited?: FramePhoto): Promise<void> {
  const photo = await addFramePhoto(session.folder, frame, picture)
  session.change((collage) => {
    // Photos may have changed places before the last edit of this one was whole.
    const now = collage.photos.findIndex(({ file }) => file === edited?.file)
    return withPhoto(collage, now < 0 ? frame : now, photo)
  })
  void findFaces(session.folder, [photo], (file, faces) => session.setFaces(file, faces))
}

/** Another photo takes the place of the one in the frame. */
export async function replaceFrameImage(session: CollageSession, frame: number): Promise<void> {
  const picture = await getImage()
  if (picture) await runWithBusyIndicator(() => putInto(session, frame, picture))
}

/** Opens the photo editor with the photo of a frame, and puts the result back into its place. */
export async function editFrameInEditor(session: CollageSession, frame: number): Promise<void> {
  const photo = session.shown.value.photos[frame]!
  const editing = await runWithBusyIndicator(() =>
    EditSession.create(session.folder + photo.file, {
      isProject: false,
      handBack: async (picture) => {
        if (picture) await runWithBusyIndicator(() => putInto(session, frame, picture, photo))
      },
    }),
  )
  if (!editing) return
  session.photoEditor = editing
  const content = <EditorPage session={editing} only={collageEditorTools} />
  await navigator().push({ name: '/page_editor_init', kind: 'page', content })
}
