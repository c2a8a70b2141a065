/**
 * Which records something reads or writes: single entries of a list, of everything else the whole cell that holds it.
 */
import type { IdentifiersFor, ResourceName } from '#contract/define'
import type { EntryMap } from '#contract/entries'
import type { Data, DataStep } from '../interfaces'
import type { Identifiers } from '../storage/layout'
import { placeOf } from '../storage/state'

/** Entries by uuid, as long as nobody walked the whole list. */
type Uuids = Set<string> | 'all'

interface Cell {
  home: ResourceName
  identifiers: Identifiers
  uuids: Uuids
}

function shared(one: Uuids, other: Uuids): Uuids {
  if (one === 'all') return other
  if (other === 'all') return one
  const [few, many] = one.size < other.size ? [one, other] : [other, one]
  return new Set([...few].filter(uuid => many.has(uuid)))
}

export class ReadWriteSet {
  readonly #cells = new Map<string, Cell>()

  get isEmpty(): boolean {
    return this.#cells.size === 0
  }

  add(resource: ResourceName, identifiers: object): void {
    const { home, cellOf, scope } = placeOf(resource)
    const cell = cellOf(identifiers as Identifiers)
    this.#add(
      `${home}-${cell}`,
      home,
      scope ? { [scope]: cell } : {},
      resource === 'LIST_ENTRY' ? [(identifiers as { uuid: string }).uuid] : 'all',
    )
  }

  #add(key: string, home: ResourceName, identifiers: Identifiers, uuids: readonly string[] | Uuids): void {
    const held = this.#cells.get(key)?.uuids
    if (held === 'all') return
    if (uuids === 'all' || !held)
      this.#cells.set(key, { home, identifiers, uuids: uuids === 'all' ? 'all' : new Set(uuids) })
    else for (const uuid of uuids) held.add(uuid)
  }

  meets(other: ReadWriteSet): boolean {
    for (const [key, { uuids }] of this.#cells) {
      const others = other.#cells.get(key)?.uuids
      const both = others && shared(uuids, others)
      if (both === 'all' || both?.size) return true
    }
    return false
  }

  /** Adds what is in the other one, or only what `within` has too. */
  addAll(other: ReadWriteSet, within: ReadWriteSet = other): void {
    for (const [key, { home, identifiers, uuids }] of other.#cells) {
      const both = within.#cells.get(key)?.uuids
      if (both) this.#add(key, home, identifiers, shared(uuids, both))
    }
  }

  /** Puts all of this back to how it stands in other data. */
  copy(from: Data, to: DataStep): void {
    for (const { home, identifiers, uuids } of this.#cells.values()) {
      const copyOne = (resource: ResourceName, record: object) =>
        to.set(resource, record as never, (from.get(resource, record as never) ?? null) as never)
      if (uuids === 'all') copyOne(home, identifiers)
      else for (const uuid of uuids) copyOne('LIST_ENTRY', { ...identifiers, uuid })
    }
  }
}

export function reachOf(records: Iterable<{ resource: ResourceName; identifiers: object }>): ReadWriteSet {
  const reach = new ReadWriteSet()
  for (const { resource, identifiers } of records) reach.add(resource, identifiers)
  return reach
}

/** The same step, which notes on the way what is read and written. */
export function watched(step: DataStep, reach: ReadWriteSet): DataStep {
  return {
    get<Name extends ResourceName>(resource: Name, identifiers: IdentifiersFor<Name>) {
      const value = step.get(resource, identifiers)
      if (resource !== 'LIST_ENTRIES' || value === undefined) reach.add(resource, identifiers)
      else return watchedEntries(value as EntryMap, (identifiers as { listId: number }).listId, reach) as typeof value
      return value
    },
    set(resource, identifiers, value) {
      reach.add(resource, identifiers)
      step.set(resource, identifiers, value)
    },
  }
}

function watchedEntries(entries: EntryMap, listId: number, reach: ReadWriteSet): EntryMap {
  const noteAll = <T>(value: T): T => {
    reach.add('LIST_ENTRIES', { listId })
    return value
  }
  return {
    get size() {
      return noteAll(entries.size)
    },
    get(uuid) {
      reach.add('LIST_ENTRY', { listId, uuid })
      return entries.get(uuid)
    },
    values: () => noteAll(entries.values()),
  }
}
