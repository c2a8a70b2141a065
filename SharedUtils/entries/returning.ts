/**
 * Entries that come back to the list from which they were moved. The list between may have had no field for some of their
 * values, and no label for others: these lie on the archived originals, and come back with them. So do those that are hidden
 * from whoever moves the entries: they are as hidden as before.
 */
import { isEqual, mapKeys, pick } from 'es-toolkit'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { holdOne, translateCategories } from '../elements/match-categories'
import { changeAwaited, findMoved } from './awaited'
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
  sees(entry: ListEntry): boolean
}

export function findReturning(step: EntryStep, { entries, to, fields, sees }: Returning) {
  const { listId, tree, dependencies } = to
  const taken = new Set([...fields.map(([, theirs]) => theirs), tree?.element, dependencies])
  const left = to.elements.filter(element => !taken.has(element))
  const formers = new Map(
    entries.flatMap(entry => {
      const former = findFormer(step, listId, entry)
      return former && sees(former) ? [[entry.uuid, former] as const] : []
    }),
  )
  const keys = dependencies && {
    references: `${dependencies.uuid}_references` as const,
    tags: `${dependencies.uuid}_tags` as const,
    milestone: `${dependencies.uuid}_milestone` as const,
  }
  const areDependenciesBrought = fields.some(([, theirs]) => theirs === dependencies)
  /** The list between knew of both, so what it says of them holds. */
  function wentAlong(entry: ListEntry, awaited: string): boolean {
    const { movedTo } = findEntry(step, listId, awaited) ?? {}
    const other = movedTo?.listId === entry.listId ? findEntry(step, entry.listId, movedTo.uuid) : undefined
    return areDependenciesBrought && other?.created_at === entry.created_at
  }

  /** They wait again for what the list between did not know of. */
  function restoreDependencies(uuids: ReadonlyMap<string, string>): void {
    if (!keys) return
    for (const entry of entries) {
      const former = formers.get(entry.uuid)
      const awaited = former?.[keys.references]?.filter(uuid => !wentAlong(entry, uuid)) ?? []
      if (!former || !awaited.length) continue
      const copy = getEntry(step, listId, uuids.get(entry.uuid) as string)
      // Some may have come back before.
      const lead = (uuid: string) => findMoved(step, { listId, uuid }, listId)?.uuid ?? uuid
      const tags = mapKeys(pick(former[keys.tags] ?? {}, awaited), (_, uuid) => lead(uuid))
      changeAwaited(step, to, copy, {
        field: dependencies,
        awaited: [...(copy[keys.references] ?? []), ...awaited.map(lead)],
        tags: { ...tags, ...copy[keys.tags] },
      })
    }
  }

  /** Whoever waited for the originals waits for those that have come back. */
  function leadWaiting(uuids: ReadonlyMap<string, string>): void {
    if (!keys || !formers.size) return
    const returned = new Map(Array.from(formers, ([uuid, former]) => [former.uuid, uuids.get(uuid) as string]))
    const lead = (uuid: string) => returned.get(uuid) ?? uuid
    const waiting = Array.from(step.entries(listId)?.values() ?? []).filter(
      entry => !entry.deprecated_at && entry[keys.references]?.some(uuid => returned.has(uuid)),
    )
    for (const entry of waiting)
      changeAwaited(step, to, entry, {
        field: dependencies,
        awaited: (entry[keys.references] ?? []).map(lead),
        tags: mapKeys(entry[keys.tags] ?? {}, (_, uuid) => lead(uuid)),
      })
  }

  return {
    findLeftValues(entry: ListEntry): EntryValues {
      const former = formers.get(entry.uuid)
      if (!former) return {}
      const values = pickFieldValues(left, former)
      if (keys && !areDependenciesBrought) values[keys.milestone] = former[keys.milestone]
      for (const [own, theirs] of fields) {
        const bring = {
          categories: translateCategories(theirs, own),
          persons: (ids: readonly number[]) => holdOne(own, ids),
        }
        for (const kind of ['categories', 'persons'] as const) {
          const held = former[`${theirs.uuid}_${kind}`]
          // Else somebody has chosen others there.
          if (held && isEqual(bring[kind](held), entry[`${own.uuid}_${kind}`] ?? []))
            values[`${theirs.uuid}_${kind}`] = held
        }
      }
      return values
    },
    /** Whoever refers to the archived originals refers to those that have come back, by their uuids. */
    takeOver(uuids: ReadonlyMap<string, string>): void {
      restoreDependencies(uuids)
      const emptied = withoutReferencesIn(left) as EntryValues
      for (const [uuid, former] of formers) {
        const movedTo = { listId, uuid: uuids.get(uuid) as string }
        changeValues(step, to, getEntry(step, listId, former.uuid), emptied, { movedTo })
      }
      leadWaiting(uuids)
    },
  }
}
