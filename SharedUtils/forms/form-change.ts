/** A change of a form as it is sent: see `changes.ts`. */
import type { FormPage } from './pages'
import { arePages, arePageValues, isControl, isRule } from './stored'

export interface FormEdit {
  /** The page that changes, or on which the question or rule stands. */
  page: string
  part?: 'controls' | 'conditionalLogic'
  /** Of the question or rule. */
  key?: string
  /** Of a page those that change; null: it goes. */
  values?: object | null
  /** How these values of the page stood there before: texts on which others have written are joined with theirs. */
  seen?: object | undefined
  /** The names of those that change in a question that was there before: others may have changed the rest. */
  changed?: readonly string[]
  /** Of what is new or moved: the key of its neighbour; null: it comes first. */
  behind?: string | null
}

export interface FormChange {
  /** What a form consists of that nobody has designed yet. */
  start?: readonly FormPage[]
  /** In their order. */
  edits: readonly FormEdit[]
}

/** Two changes of the same form as one. */
export const joinFormChanges = ({ start, edits }: FormChange, later: FormChange): FormChange => ({
  ...(start ? { start } : later.start && { start: later.start }),
  edits: [...edits, ...later.edits],
})

/** Of one request: each edit looks through the whole form. */
const maxEdits = 5000
/** What somebody does while offline can be more than one request takes. */
export const canJoinFormChanges = (change: FormChange, later: FormChange): boolean =>
  change.edits.length + later.edits.length <= maxEdits

/** More than a question has. */
const maxChanged = 100
const isKey = (given: unknown) => typeof given === 'string' && given !== '' && given.length <= 100
const valueChecks = { page: arePageValues, controls: isControl, conditionalLogic: isRule } as const
function isFormEdit(given: unknown): boolean {
  const { page, part, key, values, behind, changed, seen } = (given ?? {}) as FormEdit
  return (
    isKey(page) &&
    (part === undefined ? key === undefined : ['controls', 'conditionalLogic'].includes(part) && isKey(key)) &&
    (values == null || valueChecks[part ?? 'page'](values)) &&
    (behind == null || isKey(behind)) &&
    (seen === undefined || arePageValues(seen)) &&
    (changed === undefined || (Array.isArray(changed) && changed.length <= maxChanged && changed.every(isKey)))
  )
}

export function isFormChange(given?: unknown): given is FormChange | undefined {
  if (given === undefined) return true
  const { start, edits } = (given ?? {}) as FormChange
  return (
    (start === undefined || (arePages(start) && start.every(({ key }) => isKey(key)))) &&
    Array.isArray(edits) &&
    edits.length <= maxEdits &&
    edits.every(isFormEdit)
  )
}
