import type { JobStep } from '@/content/catalogue'

function mapPrompts(steps: readonly JobStep[], change: (prompt: string) => string): JobStep[] {
  return structuredClone(steps as JobStep[]).map((step) =>
    typeof step.prompt === 'string' ? { ...step, prompt: change(step.prompt) } : step,
  )
}

/**
 * Puts what a person typed in place of USER_INPUT1, USER_INPUT2 and so on; a bare USER_INPUT takes the first text. One
 * pass, so that a text which itself says USER_INPUT stays as it was typed.
 */
export function fillPromptPlaceholders(steps: readonly JobStep[], inputs: readonly string[]): readonly JobStep[] {
  if (!inputs.length) return steps
  return mapPrompts(steps, (prompt) =>
    prompt.replace(/USER_INPUT(\d*)/g, (_whole, digits: string) => {
      // "USER_INPUT12" with two inputs is the first input followed by a 2.
      for (let length = digits.length; length > 0; length--) {
        const input = inputs[Number(digits.slice(0, length)) - 1]
        if (input !== undefined) return input + digits.slice(length)
      }
      return inputs[0] + digits
    }),
  )
}

/** Fills {name} in the prompts. A name without a value stays as it stands. */
export function fillStepPrompts(steps: readonly JobStep[], values: Readonly<Record<string, string>>): JobStep[] {
  return mapPrompts(steps, (prompt) =>
    prompt.replace(/\{([a-zA-Z0-9_]+)\}/g, (whole, name: string) =>
      Object.hasOwn(values, name) ? values[name]! : whole,
    ),
  )
}
