/**
 * Entries that come back to the list from which they were moved. The list between may have had no field for some of their
 * values, and no label for others: these lie on the archived originals, and come back with them.
 */
import { isEqual } from 'es-toolkit'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { matchCategories } from '../elements/match-categories'
import type { EntryStep } from './data'
import { withoutReferencesIn } from './mirrors'
import { findEntry, getEntry, type ListRules } from './rules'
import { changeValues } from './update'
import { pickFieldValues } from './values'

function findFormer(step: EntryStep, listId: number, { uuid, originData }: ListEntry): ListEntry | undefined {
  const origin = (originData ?? {}) as Partial<Pick<ListEntry, 'listId' | 'uuid'>>
  const former = origin.listId === listId ? findEntry(step, listId, origin.uuid) : undefined
  // Anybody can write where an entry came from, but only a move writes where it went.
  return former?.deprecated_at && former.movedTo?.uuid === uuid ? former : undefined
}

interface Returning {
  entries: readonly ListEntry[]
  to: ListRules
  /** Which field's values go to which field. */
  fields: readonly (readonly [from: ListElement, to: ListElement])[]
  isSeen?: ((element: ListElement) => boolean) | undefined
  sees(entry: ListEntry): boolean
}

export function findReturning(step: EntryStep, { entries, to, fields, isSeen = () => true, sees }: Returning) {
  const { listId, tree, dependencies } = to
  const taken = new Set([...fields.map(([, theirs]) => theirs), tree?.element, dependencies])
  const left = to.elements.filter(element => !taken.has(element) && isSeen(element))
  const formers = new Map(
    entries.flatMap(entry => {
      const former = findFormer(step, listId, entry)
      return former && sees(former) ? [[entry.uuid, former] as const] : []
    }),
  )
  return {
    findLeftValues(entry: ListEntry): EntryValues {
      const former = formers.get(entry.uuid)
      if (!former) return {}
      const values = pickFieldValues(left, former)
      for (const [own, theirs] of fields) {
        const key = `${theirs.uuid}_categories` as const
        const match = matchCategories(theirs, own)
        const brought = former[key]?.flatMap(id => match(id) ?? [])
        // Else somebody has chosen others there.
        if (brought && isEqual(brought, entry[`${own.uuid}_categories`] ?? [])) values[key] = former[key]
      }
      return values
    },
    /** Whoever refers to the archived originals refers to those that have come back, by their uuids. */
    takeOver(uuids: ReadonlyMap<string, string>): void {
      const emptied = withoutReferencesIn(left) as EntryValues
      for (const [uuid, former] of formers) {
        const movedTo = { listId, uuid: uuids.get(uuid) as string }
        changeValues(step, to, getEntry(step, listId, former.uuid), emptied, { movedTo })
      }
    },
  }
}
