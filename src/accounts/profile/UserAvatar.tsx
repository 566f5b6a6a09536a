/*
 * Draws a person's photo in a circle from a live document, or an icon while none can be shown. The
 * picture part takes the photo as a prop, so it also works without a watch.
 */
import { useState } from 'react'
import { type ProfilePhoto, profilePhotoPath, readProfilePhoto } from '@/accounts/profile/documents'
import { useLiveDocument } from '@/accounts/profile/live'
import styles from '@/accounts/profile/UserAvatar.module.css'
import { AppIcon } from '@/gui_widgets/images/AppIcon'

/** A person's photo as it is now, in a circle. */
export const UserAvatar = ({ uid, size }: { uid: string; size: number }) => (
  <AvatarPicture photo={useLiveDocument(profilePhotoPath(uid), readProfilePhoto)} size={size} />
)

/** A photo in a circle; without one, an icon. */
export function AvatarPicture({ photo, size }: { photo: ProfilePhoto | null | undefined; size: number }) {
  // Remembers which text failed, not merely that one did, so a new photo is tried without any
  // reset.
  const [broken, setBroken] = useState<string | null>(null)
  const text = photo?.base64
  return (
    <span className={styles.avatar} style={{ width: size, height: size }}>
      {text && text !== broken ? (
        <img src={`data:image/jpeg;base64,${text}`} alt="" onError={() => setBroken(text)} />
      ) : (
        <AppIcon icon="profile" size={size * 0.45} label="" />
      )}
    </span>
  )
}
