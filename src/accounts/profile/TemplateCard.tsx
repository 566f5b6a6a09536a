/*
 * Draws a template as a card that is one large button, with its author and, if asked for, its
 * state of moderation. The entry brings the name, picture and length; the number of likes is
 * counted in the backend for each card. Author uses a profile that the caller has, or else reads
 * it through the cache, and asks for the photo once the profile says that there is one. It is
 * exported because the feed shows authors too.
 */
import { cachedProfilePhoto, cachedUserProfile, type UserProfile } from '@/accounts/profile/documents'
import styles from '@/accounts/profile/TemplateCard.module.css'
import { shortCount, type TemplateEntry } from '@/accounts/profile/templates'
import { AvatarPicture } from '@/accounts/profile/UserAvatar'
import { platform } from '@/app/environment'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'

interface TemplateCardProps {
  entry: TemplateEntry
  /** The author's profile where it is known already. */
  author?: UserProfile | null
  /** Shows where the template stands in the moderation. */
  showStatus?: boolean
  onClick: () => void
}

/** A template in a profile: its picture, length and likes, who made it, and where it stands. */
export function TemplateCard({ entry, author, showStatus, onClick }: TemplateCardProps) {
  const texts = useTexts('common')
  // Counted again when the card gets another template. Until the count has arrived the card shows
  // 0.
  const likes = useLoaded(() => platform().cloud.documents.count(`templates/${entry.id}/likes`), [entry.id])
  // Compared with undefined further down, so a length of 0 is still shown. 12.4 seconds appear as
  // 12.
  const { totalDurationSec } = entry
  return (
    <button type="button" className={styles.card} onClick={onClick}>
      <span className={styles.picture}>
        <MediaImage src={entry.thumbnailR2Url ?? ''} fit="contain" width="100%" height="100%" />
        {totalDurationSec !== undefined && (
          <span className={styles.duration}>
            <AppIcon icon="clock" size={12} label="" />
            {texts.secondsUnitShort({ seconds: Math.round(totalDurationSec) })}
          </span>
        )}
        {showStatus && <StatusBadge status={entry.status} />}
      </span>
      <span className={styles.row}>
        <span className={styles.name}>{entry.name}</span>
        <span className={styles.likes}>
          <AppIcon icon="heart" size={14} label="" />
          {shortCount(likes ?? 0)}
        </span>
      </span>
      {entry.authorUserId && <Author uid={entry.authorUserId} known={author} />}
    </button>
  )
}

/** The photo and name of whoever made a template. */
export function Author({ uid, known }: { uid: string; known?: UserProfile | null }) {
  // A known profile saves the read. Null counts as not known, so the cache is asked then as well.
  const read = useLoaded(async () => known ?? cachedUserProfile(uid), [uid])
  // What the caller passes goes before what was read, also when it arrives later. Until either is
  // there, a dash stands for the name.
  const profile = known ?? read
  const hasPhoto = profile?.hasProfilePhoto === true
  // Without a loader nothing is fetched. While the profile is loading, and for people without a
  // photo, AvatarPicture gets no picture.
  const photo = useLoaded(hasPhoto ? () => cachedProfilePhoto(uid) : null, [uid])
  return (
    <span className={styles.author}>
      <AvatarPicture photo={photo} size={16} />
      <span className={styles.name}>{profile?.displayName || '—'}</span>
    </span>
  )
}

function StatusBadge({ status }: { status: string | undefined }) {
  const texts = useTexts('common')
  const badges: Readonly<Record<string, readonly [icon: string, label: string]>> = {
    approved: ['eye', texts.public],
    pending: ['hourglass', texts.pending],
    rejected: ['cancel', texts.rejected],
  }
  // A missing status and one that is not in the table both show the lock and "private", so an
  // unknown state is never presented as public.
  const [icon, label] = badges[status ?? ''] ?? ['lock', texts.private]
  return (
    <span className={styles.status} data-status={status}>
      <AppIcon icon={icon} size={12} label="" />
      {label}
    </span>
  )
}
