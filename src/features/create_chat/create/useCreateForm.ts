import { useState } from 'react'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { resolveItemTitle } from '@/content/itemTitle'
import { aiCreateStyleName, pickRandomInspiration, styleIndexOf } from '@/features/create_chat/create/catalogues'
import { keepDraft } from '@/features/create_chat/create/draft'
import { showExamplePreview } from '@/features/create_chat/create/examplePreview'
import type { CreateOptions } from '@/features/create_chat/create/options'

/** What a person has set on a page of AI create. */
export interface CreateForm {
  readonly prompt: string
  readonly options: CreateOptions
  /** The place of the chosen style; the first one stands for none. */
  readonly style: number
}

/** The form of a page, with what fills it in one go. */
export function useCreateForm(start: CreateForm, styles: readonly MediaItem[]) {
  const [form, setForm] = useState(start)
  const show = (change: Partial<CreateForm>) => setForm((old) => ({ ...old, ...change }))
  const set = (change: Partial<CreateForm>) => {
    show(change)
    keepDraft(change)
  }
  const apply = (example: MediaItem) => {
    const style = styleIndexOf(example, styles)
    set({ prompt: resolveItemTitle(example), ...(style !== null && { style }) })
  }
  return {
    form,
    set,
    /** The same for what nobody has typed just now. */
    show,
    styleName: aiCreateStyleName(styles[form.style]),
    /** Takes over an example once the person has seen it and agrees. */
    async tryExample(example: MediaItem): Promise<boolean> {
      const agreed = await showExamplePreview(example)
      if (agreed) apply(example)
      return agreed
    },
    surprise(inspirations: readonly ContentSection[]) {
      logAnalyticsEvent('ac_inspir_tap')
      const example = pickRandomInspiration(inspirations)
      if (example) apply(example)
    },
  }
}
