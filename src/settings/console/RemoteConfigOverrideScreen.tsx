/*
 * Lists the configuration keys by the type of their default, with the value in force and a tag for
 * its source, and lets single values be overridden on this device. The overrides live in the debug
 * settings as one stored text; editing or resetting a key goes through that store, and the page
 * redraws because it watches the text. The search narrows the keys before they are divided among
 * the sections.
 */
import { useState } from 'react'
import {
  readRemoteConfigOverrides,
  remoteConfig,
  remoteConfigDefault,
  remoteConfigValueFor,
  setRemoteConfigOverride,
} from '@/app/storage/remoteConfig'
import { debugSettings } from '@/app/storage/timedPrefsCache'
import { Button } from '@/gui_widgets/controls/Button'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { TextField } from '@/gui_widgets/controls/TextField'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useValue } from '@/platform/notifier'
import { ConsolePage } from '@/settings/console/ConsolePage'
import { confirmClearOverrides, editConfigOverride } from '@/settings/console/configOverrides'
import styles from '@/settings/console/RemoteConfigOverrideScreen.module.css'

/** The keys of a kind belong together. A key is of the kind of its default, whatever was fetched for it. */
const sections = [
  ['boolean', 'Boolean Values'],
  ['number', 'Integer Values'],
  ['string', 'String Values'],
] as const

/** Every value that the configuration can change, where it comes from, and another one for this device. */
export function RemoteConfigOverrideScreen() {
  const [query, setQuery] = useState('')
  // The stored text changes with every override, and draws the page again.
  const [stored] = useState(() => debugSettings().watch('remoteConfigOverrides', 'text', ''))
  // Called only to subscribe; the overrides are read in parsed form on the next line, on the same
  // draw.
  useValue(stored)
  const overrides = readRemoteConfigOverrides() ?? {}
  const live = useValue(remoteConfig().ready)
  // Counts all overrides, not just those the search lets through, so the banner stays while a
  // query hides the keys concerned.
  const count = Object.keys(overrides).length
  // The keys come from the defaults, and both sides are lowered, so case does not matter. An empty
  // query is contained in every key and keeps them all.
  const keys = Object.keys(remoteConfig().defaults).filter((key) => key.toLowerCase().includes(query.toLowerCase()))
  return (
    <ConsolePage title="Remote Config" actions={<Tag tone={live ? 'live' : 'plain'}>{live ? 'Live' : 'Offline'}</Tag>}>
      {count > 0 && (
        <div className={styles.banner}>
          <AppIcon icon="warning2" label="" />
          <span className={styles.bannerText}>
            <strong>Overrides Active</strong>
            {count} value(s) overridden
          </span>
          <Button kind="text" onClick={() => void confirmClearOverrides()}>
            Clear All
          </Button>
        </div>
      )}
      <TextField
        value={query}
        onChange={setQuery}
        placeholder="Search config keys..."
        aria-label="Search"
        leading={<AppIcon icon="search" size={20} label="" />}
      />
      {sections.map(([kind, title]) => (
        <Section
          key={kind}
          title={title}
          keys={keys.filter((key) => typeof remoteConfigDefault(key) === kind)}
          overrides={overrides}
          live={live}
        />
      ))}
      {keys.length === 0 && <p className={styles.none}>No matching keys found</p>}
    </ConsolePage>
  )
}

interface SectionProps {
  title: string
  keys: readonly string[]
  overrides: Readonly<Record<string, unknown>>
  /**
   * One flag for the whole configuration, not one per key.
   */
  live: boolean
}

/**
 * With no keys the result is false, which React draws as nothing, so a kind without matches leaves
 * no bare heading.
 */
const Section = ({ title, keys, overrides, live }: SectionProps) =>
  keys.length > 0 && (
    <section>
      <h2 className={styles.title}>
        {title} <span>({keys.length})</span>
      </h2>
      {keys.map((key) => {
        // Tests for the key, not its value, so an override of false, 0 or an empty string still
        // counts. Only own properties matter, so a key named like an inherited one, such as
        // toString, is not taken for overridden.
        const isOverridden = Object.hasOwn(overrides, key)
        // The tag goes by precedence: an override wins, then the live configuration, then the
        // default. It is worked out apart from the value, which remoteConfigValueFor supplies. The
        // reset button exists only for overridden keys and passes null to drop the override.
        return (
          <div key={key} className={styles.card}>
            <div>
              <strong>{key}</strong>
              <span className={styles.value}>
                <Tag tone={isOverridden ? 'override' : live ? 'live' : 'plain'}>
                  {isOverridden ? 'Override' : live ? 'Firebase' : 'Default'}
                </Tag>
                <span>{String(remoteConfigValueFor(key))}</span>
              </span>
            </div>
            {isOverridden && (
              <IconButton
                icon="refresh"
                label="Reset to default"
                onClick={() => void setRemoteConfigOverride(key, null)}
              />
            )}
            <IconButton icon="edit" label="Edit value" onClick={() => void editConfigOverride(key)} />
          </div>
        )
      })}
    </section>
  )

/**
 * The tone doubles as the name of a class in the style module, so a new tone needs a class of the
 * same name there.
 */
const Tag = ({ tone, children }: { tone: 'override' | 'live' | 'plain'; children: string }) => (
  <span className={`${styles.tag} ${styles[tone]}`}>{children}</span>
)
