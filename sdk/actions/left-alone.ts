/**
 * What an undo, or what brings a change back, left alone because somebody else had decided on it since: the user is told
 * once of all these entries.
 */
import { isEqual } from 'es-toolkit'
import { baseOf, withoutBase } from '#contract/base'
import type { PayloadOf } from '#contract/define'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { ChangedSince, QueuedAction } from '#contract/store'
import { keyOfBulk } from '#shared/entries/bulk'
import { isDecided } from '#shared/entries/update'
import { hasChange } from '#shared/text/join-texts'
import type { Data } from '../interfaces'
import { nameSome } from './name-some'

const isEmpty = (value: unknown) => !value || (Array.isArray(value) && !value.length)
/** The server writes moments in its own way. */
export const isSame = (one: unknown, other: unknown): boolean =>
  isEqual(one, other) || (typeof one === 'string' && Date.parse(one) === Date.parse(String(other)))

/** An entry, and for some of its values what may stand there now. */
interface WantedValues {
  listId: number
  uuid: string
  values: readonly (readonly [name: string, ...values: unknown[]])[]
  /** What the undone change had made of them. */
  seen?: EntryValues
}

function findWanted(data: Data, { action, identifiers, payload: sent }: QueuedAction): WantedValues[] {
  const { listId, uuid } = identifiers as { listId: number; uuid: string }
  const payload: unknown = sent
  if (action === 'UPDATE_LIST_ENTRY') {
    const { values: seen, undoes } = baseOf<EntryValues>(payload as object)
    const values = Object.entries(withoutBase(payload as object))
    return undoes && seen ? [{ listId, uuid, values: values.filter(([name]) => name in seen), seen }] : []
  }
  if (action === 'REORDER_LIST_ENTRY') {
    const { valuesX, valuesY } = payload as PayloadOf<'REORDER_LIST_ENTRY'>
    const { values: seen } = baseOf(payload as object)
    return seen ? [{ listId, uuid, values: Object.keys(seen).map(name => [name, valuesX, valuesY] as const) }] : []
  }
  if (action !== 'BULK_ACTION_LIST_ENTRIES') return []
  const { listElementId, listEntryUuids, value } = payload as PayloadOf<'BULK_ACTION_LIST_ENTRIES'>
  const element = Object.values(data.get('LIST_ELEMENTS', { listId }) ?? {}).find(({ id }) => id === listElementId)
  if (!baseOf(payload as object).undoes || !element) return []
  return (listEntryUuids as string[]).map(each => ({ listId, uuid: each, values: [[keyOfBulk(element), value]] }))
}

/** `data`: with the server's answer. */
export function findLeftAlone(data: Data, actions: readonly QueuedAction[]): ChangedSince | undefined {
  const leftAlone = new Map<string, ListEntry>()
  for (const { listId, uuid, values, seen } of actions.flatMap(action => findWanted(data, action))) {
    const entry = data.get('LIST_ENTRY', { listId, uuid })
    const elements = Object.values(data.get('LIST_ELEMENTS', { listId }) ?? {})
    const isThere = ([name, ...wanted]: readonly [string, ...unknown[]]) => {
      const stored = entry?.[name as keyof EntryValues]
      return wanted.some(value => isSame(value, stored) || (isEmpty(value) && isEmpty(stored)))
    }
    /** A text was joined with it, unless a colleague had changed the same words. */
    const isInText = ([name, wanted]: readonly [string, ...unknown[]]) => {
      const [began, former, stored] = [seen?.[name as keyof EntryValues], wanted, entry?.[name as keyof EntryValues]]
      return hasChange(String(began ?? ''), String(former ?? ''), String(stored ?? ''))
    }
    const isLeft = (each: readonly [string, ...unknown[]]) =>
      isDecided(elements, each[0]) ? !isThere(each) : seen && each[0].endsWith('_text') && !isInText(each)
    if (entry && values.some(isLeft)) leftAlone.set(uuid, entry)
  }
  if (!leftAlone.size) return undefined
  const titles = Array.from(leftAlone.values(), ({ displayString }) => displayString)
  return { count: leftAlone.size, entries: nameSome(titles) }
}
