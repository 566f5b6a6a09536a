/*
 * Edits a copy of the profile in local state and writes it when the form is submitted. The photo
 * goes from the picker through the crop sheet and is kept as bytes, shown in place of the stored
 * avatar until it is saved. Saving writes the photo, then the name and bio, then drops the cached
 * profile, and closes with true. Closing in any other way gives no value and discards the changes.
 */
import { type FormEvent, useState } from 'react'
import { authService } from '@/accounts/authService'
import { validateName } from '@/accounts/emailRules'
import { showAvatarCropSheet } from '@/accounts/profile/AvatarCropSheet'
import {
  invalidateProfileCaches,
  longestBio,
  ownName,
  toBase64,
  type UserProfile,
  updateProfilePhoto,
  upsertUserProfile,
} from '@/accounts/profile/documents'
import styles from '@/accounts/profile/ProfileEditPage.module.css'
import { AvatarPicture, UserAvatar } from '@/accounts/profile/UserAvatar'
import { platform } from '@/app/environment'
import { TopLevelPageScaffold } from '@/gui_widgets/bars/scaffolds'
import { Button } from '@/gui_widgets/controls/Button'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { TextField } from '@/gui_widgets/controls/TextField'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useClose } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'

const avatarSize = 88

/** Changes the name, the bio and the photo. Nothing is written before the person saves. */
export function ProfileEditPage({ profile }: { profile: UserProfile | null }) {
  const texts = useTexts('common')
  const close = useClose<boolean>()
  // The profile is read once, when the page mounts. A profile that changes later does not replace
  // what the person is typing, so the caller must pass one that has already loaded.
  const [name, setName] = useState(() => ownName(profile))
  const [bio, setBio] = useState(profile?.bio ?? '')
  const [photo, setPhoto] = useState<Uint8Array | null>(null)
  const uid = authService().currentUser?.uid

  // Both steps can end without a result, in the picker or in the crop sheet. The photo chosen
  // before, if there was one, then stays.
  const pickPhoto = async () => {
    const picked = await runWithBusyIndicator(() => platform().picker.photo('gallery'))
    const cropped = picked && (await showAvatarCropSheet(picked))
    if (cropped) setPhoto(cropped)
  }
  const save = async (event: FormEvent) => {
    // Keeps the browser from submitting the form itself, which would load the page anew.
    event.preventDefault()
    const saved = await runWithBusyIndicator(async () => {
      // The photo is uploaded only if a new one was picked. The caches are dropped after both
      // writes; dropped earlier, they could be filled again with the old profile in between.
      if (photo) await updateProfilePhoto(photo)
      await upsertUserProfile(name.trim(), bio.trim())
      if (uid) invalidateProfileCaches(uid)
      // The explicit true tells success from a run that gave no result. In the latter case the
      // page stays open with everything that was typed.
      return true
    })
    if (!saved) return
    // Closes first and reports afterwards, so the message appears over the page that the person
    // returns to.
    close(true)
    await showMessageBar(texts.profileUpdated, { success: true })
  }

  // Measures the trimmed text, which is also what gets saved and what the hint counts. Spaces at
  // the ends cost nothing, and a bio of exactly the longest length is still allowed.
  const tooLong = bio.trim().length > longestBio
  // A guest may have none; whoever has one keeps one.
  const nameError = name.trim() === ownName(profile) ? null : validateName(name || ' ')
  // Back and cancel close without a value. The save button is disabled by either error, and the
  // submit handler itself does not check the fields again.
  return (
    <TopLevelPageScaffold
      title={texts.editProfileTitle}
      leading={<IconButton icon="back_arrow" directional size={40} onClick={() => close()} />}
      hideOnScroll={false}
    >
      <form className={styles.form} onSubmit={save}>
        <button type="button" className={styles.avatar} aria-label={texts.changePhoto} onClick={pickPhoto}>
          {photo ? (
            <AvatarPicture photo={{ base64: toBase64(photo) }} size={avatarSize} />
          ) : (
            uid && <UserAvatar uid={uid} size={avatarSize} />
          )}
          <span className={styles.badge}>
            <AppIcon icon="edit" size={16} label="" />
          </span>
        </button>
        <TextField
          label={texts.userName}
          placeholder={texts.yourName}
          autoComplete="nickname"
          value={name}
          onChange={setName}
          error={nameError}
        />
        <TextField
          multiline
          label={texts.bio}
          placeholder={texts.addAShortBio}
          value={bio}
          onChange={setBio}
          error={tooLong ? texts.bioTooLong : null}
          hint={`${bio.trim().length}/${longestBio}`}
        />
        <div className={styles.actions}>
          <Button wide icon="cancel" onClick={() => close()}>
            {texts.cancel}
          </Button>
          <Button type="submit" kind="filled" wide icon="tick" disabled={tooLong || nameError !== null}>
            {texts.save}
          </Button>
        </div>
      </form>
    </TopLevelPageScaffold>
  )
}
