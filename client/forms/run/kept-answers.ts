/**
 * The answers of a form that is not sent yet. They outlast a reload of this browser tab, together with the entries that
 * sub-forms are to make.
 */
import type { ItemStorage } from '#client/core'
import type { AllId } from '#contract/define'
import type { NewEntry } from '#contract/entries'

/** An entry of another list, made by a sub-form. It is sent together with the form's own. */
export interface PendingEntry {
  listId: number
  uuid: string
  formViewId: AllId
  values: NewEntry
  displayString: string | null
}

interface StoredAnswers {
  /** What people have answered, without what stood there before they began. */
  entry: NewEntry
  /** What a link or a place of the list had given, such as the column of a board. */
  given?: NewEntry | undefined
  pending: readonly PendingEntry[]
  /** What was sent last, without an answer that it arrived. */
  attempt?: string | undefined
  /** By the key of a question: what stands there and can't be read as an answer. */
  drafts?: Readonly<Record<string, string>>
}
export interface KeptAnswers {
  read(): StoredAnswers | undefined
  write(kept: StoredAnswers): void
  clear(): void
}

const isRecord = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export function keepAnswers(storage: ItemStorage, listId: number, formViewId: AllId): KeptAnswers {
  const key = `tavrik-form-result--${listId}--${formViewId}`
  const keyOfRest = `${key}--unsent`
  const parse = (name: string): unknown => {
    const text = storage.getItem(name)
    try {
      return text === null ? undefined : JSON.parse(text)
    } catch (error) {
      console.error('Kept answers could not be read', listId, formViewId, error)
      return undefined
    }
  }
  return {
    read() {
      const entry = parse(key)
      const { given = {}, pending = [], attempt, drafts = {} } = (parse(keyOfRest) ?? {}) as Partial<StoredAnswers>
      return isRecord(entry) ? { entry, given, pending, attempt, drafts } : undefined
    },
    write({ entry, ...rest }) {
      try {
        storage.setItem(key, JSON.stringify(entry))
        storage.setItem(keyOfRest, JSON.stringify(rest))
      } catch (error) {
        // A full storage loses what a reload would bring back, and nothing that is on the screen.
        console.error('The answers could not be kept', error)
      }
    },
    clear() {
      storage.removeItem(key)
      storage.removeItem(keyOfRest)
    },
  }
}
