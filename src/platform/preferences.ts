/**
 * Reading answers at once, with undefined for a key without value.
 */
export type Preference = string | number | boolean | string[]
export interface Preferences {
  get(key: string): Preference | undefined
  set(key: string, value: Preference): void
  remove(key: string): void
  keys(): string[]
}
