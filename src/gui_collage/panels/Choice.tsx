import { type ComponentProps, useEffect, useRef } from 'react'

interface ChoiceProps extends Omit<ComponentProps<'button'>, 'type' | 'role' | 'ref'> {
  label: string
  checked: boolean
}

/** One of several pictures or colours, of which one is chosen. That one is in sight. */
export function Choice({ label, checked, ...rest }: ChoiceProps) {
  const button = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    if (checked) button.current?.scrollIntoView({ block: 'nearest', inline: 'center' })
  }, [checked])
  return (
    // biome-ignore lint/a11y/useSemanticElements: an input shows no picture
    <button {...rest} ref={button} type="button" role="radio" aria-checked={checked} aria-label={label} title={label} />
  )
}
