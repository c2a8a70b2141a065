/**
 * Where each resource lies: in memory, in a cell for each list, workspace or organization (or one for the person), and
 * on the device, where that cell is kept. Files `<area>.storage.ts` hold the table of an area.
 */

import type { ResourceName } from '#contract/define'
import type { EntryMap, ListEntry } from '#contract/entries'
import { type EditedBuckets, EntryBuckets } from './entry-buckets'

export type Identifiers = Readonly<Record<string, unknown>>
/** Which cell of a resource: the id of its list or workspace, or '' for what exists once. */
export type CellId = number | string

/** The cells as one step sees them. What it wrote before, it may change in place: nobody else has it yet. */
export interface Cells {
  read(resource: ResourceName, cell: CellId): unknown
  write(resource: ResourceName, cell: CellId, value: unknown): void
  /** The list's entries as this step may write to them. */
  edit(listId: number): EditedBuckets
  /** The same for records by one of their fields. They are copied once a step, not for each record. */
  editRecords(resource: ResourceName, cell: CellId): Record<string, unknown>
}

export type Scope = 'listId' | 'workspaceId' | 'organizationId'

export interface StorageLayout {
  /** The resource whose cell holds this one. */
  home: ResourceName
  /** Whose cells there are: those of a list are on the device only while the list is kept there. */
  scope?: Scope | undefined
  cellOf(identifiers: Identifiers): CellId
  get(cells: Pick<Cells, 'read'>, identifiers: Identifiers): unknown
  set(cells: Cells, identifiers: Identifiers, value: unknown): void
  /** Absent: it lives in memory only. */
  kept?: CellStorage
}

/** How a cell is kept on the device. */
export type CellStorage =
  /** One value under this key. */
  | { as: 'value'; key(cell: CellId): string }
  /** One value a record, under the fields named, in a store of its own. */
  | { as: 'records'; store: string; keyFields: readonly string[] }
  /** One value for each of the 256 buckets. */
  | { as: 'buckets' }

export type StorageLayouts = { [Name in ResourceName]?: StorageLayout }
export const defineStorage = (places: StorageLayouts): StorageLayouts => places

const cellBy =
  (scope: Scope | undefined) =>
  (identifiers: Identifiers): CellId =>
    scope ? (identifiers[scope] as CellId) : ''

/** A value that is read and written as a whole. */
export const whole = (home: ResourceName, kept?: CellStorage, scope?: Scope): StorageLayout => {
  const cellOf = cellBy(scope)
  return {
    home,
    scope,
    cellOf,
    get: (cells, identifiers) => cells.read(home, cellOf(identifiers)),
    set: (cells, identifiers, value) => cells.write(home, cellOf(identifiers), value),
    ...(kept && { kept }),
  }
}

type RecordMap = Readonly<Record<string, object>>

/** Records by one of their fields; given as a list or a map, of two with the same key the later one stays. */
export const collection = (home: ResourceName, keyField: string, kept?: CellStorage, scope?: Scope): StorageLayout => ({
  ...whole(home, kept, scope),
  set(cells, identifiers, value) {
    const byKey =
      value &&
      Object.fromEntries(Object.values(value as RecordMap).map(record => [(record as Identifiers)[keyField], record]))
    cells.write(home, cellBy(scope)(identifiers), byKey)
  },
})

/** One record of such a collection. */
export const memberOf = (home: ResourceName, keyField: string, scope?: Scope): StorageLayout => {
  const cellOf = cellBy(scope)
  return {
    home,
    scope,
    cellOf,
    get: (cells, identifiers) =>
      (cells.read(home, cellOf(identifiers)) as RecordMap | undefined)?.[identifiers[keyField] as string],
    set(cells, identifiers, value) {
      const records = cells.editRecords(home, cellOf(identifiers))
      const key = identifiers[keyField] as string
      // What has changed comes last.
      delete records[key]
      if (value) records[key] = value
    },
  }
}

/** One record of a collection that is a list. The others keep their places. */
export const itemOf = (home: ResourceName, keyFields: readonly string[], scope?: Scope): StorageLayout => {
  const cellOf = cellBy(scope)
  const isMeant = (identifiers: Identifiers) => (record: object) =>
    keyFields.every(field => (record as Identifiers)[field] === identifiers[field])
  const read = (cells: Pick<Cells, 'read'>, identifiers: Identifiers) =>
    (cells.read(home, cellOf(identifiers)) ?? []) as readonly object[]
  return {
    home,
    scope,
    cellOf,
    get: (cells, identifiers) => read(cells, identifiers).find(isMeant(identifiers)),
    set(cells, identifiers, value) {
      const records = read(cells, identifiers)
      const at = records.findIndex(isMeant(identifiers))
      const replaced = value
        ? at < 0
          ? [...records, value]
          : records.with(at, value)
        : records.filter((_, index) => index !== at)
      cells.write(home, cellOf(identifiers), replaced)
    },
  }
}

const cellOfList = cellBy('listId')
export const entries: StorageLayout = {
  ...whole('LIST_ENTRIES', { as: 'buckets' }, 'listId'),
  set(cells, identifiers, value) {
    const given = value as EntryMap | Iterable<ListEntry> | null
    cells.write(
      'LIST_ENTRIES',
      cellOfList(identifiers),
      given && (given instanceof EntryBuckets ? given : EntryBuckets.from('values' in given ? given.values() : given)),
    )
  },
}
export const entry: StorageLayout = {
  home: 'LIST_ENTRIES',
  scope: 'listId',
  cellOf: cellOfList,
  get: (cells, { listId, uuid }) =>
    (cells.read('LIST_ENTRIES', listId as number) as EntryMap | undefined)?.get(uuid as string),
  set(cells, { listId, uuid }, value) {
    const entries = cells.edit(listId as number)
    if (value) entries.put(value as ListEntry)
    else entries.delete(uuid as string)
  },
}
