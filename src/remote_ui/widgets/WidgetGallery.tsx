/*
 * Lists the widget samples as buttons and, once one is chosen, draws its layout live above its
 * source text and a log of the events it fires. The choice is state of the outer component, while
 * the log belongs to the page of one sample, so going back to the list drops it. Events travel
 * from the drawn layout through onEvent into that log.
 */
import { useState } from 'react'
import { KitText } from '@/gui_widgets/controls/KitText'
import { RemoteLayoutView } from '@/remote_ui/view/RemoteLayoutView'
import { layoutOf, type WidgetSample, widgetSamples } from '@/remote_ui/widgets/gallery'
import type { SlotBuilder } from '@/remote_ui/widgets/types'
import styles from '@/remote_ui/widgets/WidgetGallery.module.css'

/**
 * A layout that places the slot "sample" sees the arguments it handed over printed back as JSON.
 */
const slots: Readonly<Record<string, SlotBuilder>> = {
  sample: (args) => <code>{JSON.stringify(args)}</code>,
}
/**
 * Kept outside the components so that every render passes the same object, where a literal in the
 * JSX would be a new one each time.
 */
const noData = {}

/** Every widget of remote layouts, each on a page of its own: what is written, what it looks like, and what it reports. */
export function WidgetGallery() {
  const [sample, setSample] = useState<WidgetSample>()
  if (sample) return <SamplePage key={sample.name} sample={sample} onClose={() => setSample(undefined)} />
  return (
    <ul className={styles.names}>
      {widgetSamples.map((one) => (
        <li key={one.name}>
          <button type="button" onClick={() => setSample(one)}>
            {one.name}
          </button>
        </li>
      ))}
    </ul>
  )
}

function SamplePage({ sample, onClose }: { sample: WidgetSample; onClose: () => void }) {
  // Newest first and at most 20: the 21st event pushes out the oldest. The updater form builds on
  // the latest list, so several events from one tap are all kept.
  const [events, setEvents] = useState<string[]>([])
  return (
    <div className={styles.page}>
      <button type="button" className={styles.name} onClick={onClose}>
        ← <KitText style="textStyle07">{sample.name}</KitText>
      </button>
      <WidgetSampleView
        sample={sample}
        onEvent={(name, args) => setEvents((before) => [`${name} ${JSON.stringify(args)}`, ...before].slice(0, 20))}
      />
      <pre className={styles.text}>{sample.text}</pre>
      <ol className={styles.events}>
        {events.map((event, index) => (
          <li key={events.length - index}>{event}</li>
        ))}
      </ol>
    </div>
  )
}

interface WidgetSampleViewProps {
  sample: WidgetSample
  onEvent?: (name: string, args: Readonly<Record<string, unknown>>) => void
}

export const WidgetSampleView = ({ sample, onEvent = () => {} }: WidgetSampleViewProps) => (
  <div className={`${styles.stage} ${sample.dark ? styles.dark : ''}`} style={{ height: sample.height }}>
    <RemoteLayoutView
      layouts={[layoutOf(sample.text)]}
      data={noData}
      slots={slots}
      onEvent={onEvent}
      fallback={<span role="alert">{sample.name}</span>}
    />
  </div>
)
