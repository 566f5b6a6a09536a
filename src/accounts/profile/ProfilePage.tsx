/*
 * Shows the signed-in person's profile with three lists of templates side by side, or an
 * invitation to sign in. The profile comes from a live document, so a saved edit appears without
 * reloading. The tabs and the row of views share one index: a tap only scrolls the row, and the
 * scroll position then decides which tab is selected. That way tapping and swiping take the same
 * path.
 */
import { useEffect, useRef, useState } from 'react'
import { ownName, profilePath, readUserProfile, type UserProfile } from '@/accounts/profile/documents'
import { useLiveDocument } from '@/accounts/profile/live'
import { ProfileEditPage } from '@/accounts/profile/ProfileEditPage'
import styles from '@/accounts/profile/ProfilePage.module.css'
import { TemplateTab } from '@/accounts/profile/TemplateTab'
import type { TemplateList } from '@/accounts/profile/templates'
import { UserAvatar } from '@/accounts/profile/UserAvatar'
import { runSignInGate } from '@/accounts/sheet/accountGate'
import { logScreenView } from '@/app/logging/analytics'
import { navigator } from '@/app/routing/navigator'
import { currentUser } from '@/app/session'
import { scrollBehavior } from '@/gui_widgets/animated/clock'
import { TopLevelPageScaffold } from '@/gui_widgets/bars/scaffolds'
import { Button } from '@/gui_widgets/controls/Button'
import { Choices } from '@/gui_widgets/controls/Choices'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/**
 * The user is observed, so signing in or out switches the content at once. The uid is the key of
 * the screen below: another account mounts it anew and inherits neither the selected tab nor the
 * scroll position.
 */
export function ProfilePage() {
  const texts = useTexts('common')
  const uid = useValue(currentUser())?.uid
  useEffect(() => logScreenView('prof_init'), [])
  return (
    <TopLevelPageScaffold title={texts.profile} home menu>
      {uid ? (
        <ProfileScreen key={uid} uid={uid} />
      ) : (
        <EmptyState icon="profile" title={texts.signInForPerks} text={texts.signInForPerksDescription}>
          <Button kind="next" onClick={() => runSignInGate('profile')}>
            {texts.signIn}
          </Button>
        </EmptyState>
      )}
    </TopLevelPageScaffold>
  )
}

/**
 * Hands over the profile as it is at the tap. The editor starts from this copy and does not follow
 * the live document.
 */
const openProfileEditor = (profile: UserProfile | null): Promise<unknown> =>
  navigator().push({ name: '/profile_edit', kind: 'page', content: <ProfileEditPage profile={profile} /> })

/**
 * The order ties three things together: the tabs, their labels in ProfileScreen and the views. A
 * new list needs its label at the same index.
 */
const tabs: readonly TemplateList[] = ['published', 'liked', 'saved']

/** The signed-in person's own profile. */
function ProfileScreen({ uid }: { uid: string }) {
  const texts = useTexts('common')
  // Undefined means that no answer has come yet. The line below folds this into null for display,
  // but the edit button looks at "read" itself, to tell a profile that is loading from one that
  // does not exist.
  const read = useLiveDocument(profilePath(uid), readUserProfile)
  const profile = read ?? null
  const views = useRef<HTMLDivElement>(null)
  // Set by the scroll handler alone, by dividing the distance by the width: at 230 of 400 pixels,
  // 0.575 rounds to 1 and the second tab is selected. The other views are inert, so Tab does not
  // wander into a list out of sight.
  const [selected, setSelected] = useState(0)
  const labels = [texts.myTemplates, texts.likedContent, texts.savedContent]

  // Measures where the view stands now instead of multiplying by the width, so it also works from
  // right to left, where scrollLeft is negative. In a row 400 wide scrolled to 400, the first view
  // stands at -400, and 400 - 400 gives 0. From right to left the second view is at -400 and
  // becomes the target; the scroll handler drops the sign.
  const show = (index: number) => {
    const { children, scrollLeft } = views.current!
    const offset = children[index]!.getBoundingClientRect().left - views.current!.getBoundingClientRect().left
    views.current!.scrollTo({ left: scrollLeft + offset, behavior: scrollBehavior() })
  }
  return (
    <div className={styles.page}>
      <header className={styles.header}>
        <UserAvatar uid={uid} size={96} />
        <h1 className={styles.name}>{ownName(profile) || '—'}</h1>
        {profile?.bio && <p className={styles.bio}>{profile.bio}</p>}
        <p className={styles.counts}>
          <span>{texts.likesCount({ count: profile?.totalLikesReceived ?? 0 })}</span>
          <span>{texts.followersCount({ count: profile?.followerCount ?? 0 })}</span>
          <span>{texts.followingCount({ count: profile?.followingCount ?? 0 })}</span>
        </p>
        {/* Saved before it is there, it would be written over with nothing. */}
        <Button wide disabled={read === undefined} onClick={() => openProfileEditor(profile)}>
          {texts.editProfile}
        </Button>
      </header>
      <Choices role="tablist" className={styles.tabs}>
        {tabs.map((tab, index) => (
          <button key={tab} type="button" role="tab" aria-selected={index === selected} onClick={() => show(index)}>
            {labels[index]}
          </button>
        ))}
      </Choices>
      <div
        ref={views}
        className={styles.views}
        onScroll={({ currentTarget }) =>
          setSelected(Math.round(Math.abs(currentTarget.scrollLeft) / currentTarget.clientWidth))
        }
      >
        {tabs.map((tab, index) => (
          <div key={tab} role="tabpanel" aria-label={labels[index]} inert={index !== selected}>
            <TemplateTab list={tab} uid={uid} profile={profile} />
          </div>
        ))}
      </div>
    </div>
  )
}
