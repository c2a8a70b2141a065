/** A change of a form as it is sent: see `changes.ts`. */
import { isPlainObject } from 'es-toolkit'
import type { FormPage } from './pages'

export interface FormEdit {
  /** The page that changes, or on which the question or rule stands. */
  page: string
  part?: 'controls' | 'conditionalLogic'
  /** Of the question or rule. */
  key?: string
  /** Of a page those that change; null: it goes. */
  values?: object | null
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

/** Nobody makes so many while offline. */
const mostEdits = 20_000

const isKey = (given: unknown) => typeof given === 'string' && given !== '' && given.length <= 100
function isFormEdit(given: unknown): boolean {
  const { page, part, key, values, behind } = (given ?? {}) as FormEdit
  return (
    isKey(page) &&
    (part === undefined ? key === undefined : ['controls', 'conditionalLogic'].includes(part) && isKey(key)) &&
    (values == null || isPlainObject(values)) &&
    (behind == null || isKey(behind))
  )
}
const isPage = (given: unknown) => {
  const { key, controls } = (given ?? {}) as FormPage
  return isKey(key) && Array.isArray(controls)
}

export function isFormChange(given?: unknown): given is FormChange | undefined {
  if (given === undefined) return true
  const { start, edits } = (given ?? {}) as FormChange
  return (
    (start === undefined || (Array.isArray(start) && start.every(isPage))) &&
    Array.isArray(edits) &&
    edits.length <= mostEdits &&
    edits.every(isFormEdit)
  )
}
