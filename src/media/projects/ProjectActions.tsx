/*
 * Offers the actions for what is chosen in a project list, as one of two rows: delete, rename and
 * select for a whole project, or save, share, edit and delete for one medium. Saving and sharing
 * go through handOn, which first lets the kind of project refuse. Deleting and renaming run in
 * helpers that report whether something really changed, and only then is onRemoved called, so the
 * caller can refresh its selection.
 */
import { appRegistry } from '@/app/features'
import { editorFor, leadsSomewhere } from '@/app/routing/doors'
import { Button } from '@/gui_widgets/controls/Button'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { textsOf, useTexts } from '@/l10n/useTexts'
import { saveSingleMedia, shareMedia } from '@/media/pick/saveMedia'
import { confirmDelete } from '@/media/projects/DeleteConfirmDialog'
import styles from '@/media/projects/ProjectActions.module.css'
import { deleteProject, renameProject } from '@/media/projects/projectChanges'
import type { ProjectListEntry } from '@/media/projects/projectList'
import { coverOf, isEditable, isVideo, type Selection } from '@/media/projects/projectsState'
import { showTextPromptDialog } from '@/media/projects/TextPromptDialog'
import { folderNameFor } from '@/projects/projectFolder'
import { tellOfOtherWindow } from '@/projects/projectPage'
import { deleteMediaFile } from '@/storage/storedFiles'

interface ProjectActionsProps {
  selection: Selection
  /** Whether the row is about the project as a whole, not about one of its media. */
  forProject: boolean
  /**
   * Without it the delete button is missing from the project row, but merely disabled in the media
   * row.
   */
  showClear: boolean
  showRename: boolean
  onUse?: (folder: string) => void
  onEdit: (path: string, isVideo: boolean) => void
  /** What was chosen has been removed or renamed. */
  onRemoved: () => void
}

/** The row of things to do with what is chosen. */
export function ProjectActions(props: ProjectActionsProps) {
  const { selection, forProject, showClear, showRename, onUse, onEdit, onRemoved } = props
  const { entry, kind, media, exportable } = selection
  const texts = useTexts('common')
  const clear = (
    <IconButton
      icon="clear"
      label={texts.delete}
      surface="filled"
      size={36}
      className={styles.clear}
      disabled={!showClear || !entry}
      onClick={async () => {
        if (await removeSelected(selection)) onRemoved()
      }}
    />
  )
  // Rename and select rely on an entry being there, so a caller that offers them must have one
  // selected; only the delete button is disabled without it.
  if (forProject)
    return (
      <div className={styles.row}>
        {showClear && clear}
        {showRename && (
          <Button icon="rename" size="small" onClick={async () => (await rename(entry!)) && onRemoved()}>
            {texts.rename}
          </Button>
        )}
        {onUse && (
          <Button icon="done" size="small" kind="filled" onClick={() => onUse(entry!.folder)}>
            {texts.select}
          </Button>
        )}
      </div>
    )
  // A video edit counts as a clip even while it has no medium to judge by.
  const clip = kind === 'videoEdit' || (media !== null && isVideo(media))
  const handOn = async (way: typeof saveSingleMedia) => {
    // A kind that registers no mayHandOn may always be handed on. Where there is one, its answer
    // is awaited before any file is saved or shared.
    const ask = appRegistry().projects.get(kind)?.mayHandOn
    if (exportable && (!ask || (await ask(entry!.folder)))) await way(kind, exportable)
  }
  // The button is left out where no editor can be reached; where one can but no medium is chosen,
  // it is shown disabled.
  const edits = isEditable(kind) && leadsSomewhere(editorFor(media ?? '', clip))
  return (
    <div className={styles.row}>
      <IconButton
        icon="save"
        label={texts.save}
        surface="filled"
        size={36}
        disabled={!exportable}
        onClick={() => void handOn(saveSingleMedia)}
      />
      <IconButton
        icon="shareButton"
        label={texts.share}
        surface="filled"
        size={36}
        disabled={!exportable}
        onClick={() => void handOn(shareMedia)}
      />
      {edits && (
        <Button icon="edit" size="small" disabled={!media} onClick={() => media && onEdit(media, clip)}>
          {texts.edit}
        </Button>
      )}
      {clear}
    </div>
  )
}

/** Deletes the version that is looked at, else the whole entry. False when the person thought better of it. */
async function removeSelected({ entry, kind, version }: Selection): Promise<boolean> {
  if (!entry) return false
  const texts = textsOf('common')
  const whole = version === null
  // A single version, or an entry that is no project, gets the plain question. For a whole project
  // the words depend on its kind: a video edit is called a project, anything else a photo with its
  // variants.
  const message =
    !whole || !entry.isProject
      ? texts.deleteThisContent
      : kind === 'videoEdit'
        ? texts.deleteTheProject
        : texts.deleteThisPhotoAndAllVariants
  if (!(await confirmDelete({ message, picture: version ?? coverOf(entry) }))) return false
  const done = await runWithBusyIndicator(async () => {
    // Only a whole project is deleted as a folder. With a version chosen just that file goes, and
    // for an entry that is no project the folder field is itself passed as the file to delete.
    const deleting = whole && entry.isProject ? deleteProject(entry.folder) : deleteMediaFile(version ?? entry.folder)
    // A failed deletion goes to tellOfOtherWindow instead of yielding true.
    return deleting.then(() => true, tellOfOtherWindow)
  })
  return done ?? false
}

async function rename({ folder }: ProjectListEntry): Promise<boolean> {
  const texts = textsOf('common')
  const typed = await showTextPromptDialog({ title: texts.renameProject })
  // Stops on a cancelled or empty prompt, and on a name from which no folder name can be made.
  if (!typed || !folderNameFor(typed)) return false
  const renamed = await runWithBusyIndicator(() => renameProject(folder, typed).catch(tellOfOtherWindow))
  if (renamed === 'taken') void showMessageBar(texts.folderNameAlreadyExists)
  // True only when the project now has another folder. A failure without a result, a taken name,
  // or a new name that leads to the same folder all count as no change.
  return renamed !== undefined && renamed !== 'taken' && renamed !== folder
}
