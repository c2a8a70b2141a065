/** What somebody chose before signing in. It waits on the device, for a day. */
import type { Template } from '#contract/templates'

export const storedChoiceKey = 'tavrik-template-chosen-while-logged-out'
const waitsForMs = 24 * 3_600_000

/** Nothing where the choice is too old, or can't be read. */
export function readChoice(stored: string, now: number): Template | undefined {
  try {
    const { timestamp, template } = JSON.parse(stored)
    const isFresh = typeof timestamp === 'number' && now - timestamp < waitsForMs
    return isFresh && (template?.listToClone?.id || template?.workspaceToClone?.id) ? template : undefined
  } catch {
    return undefined
  }
}
