/** Which column of a file fills which field, and the entries that come of it. */
import type { NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { FieldColumn } from '#shared/exchange/read-for-field'
import { foldName } from '#shared/text/fold-name'
import { createUUID } from '#shared/utils/random'

export interface FileColumn {
  index: number
  name: string
}
/** By the uuid of a field; null where somebody wants no column for it. */
export type Matching = Readonly<Record<string, number | null>>
type Rows = readonly (readonly string[])[]

export function findColumns(rows: Rows, hasHeader: boolean, nameColumn: (number: number) => string): FileColumn[] {
  const width = rows.reduce((widest, row) => Math.max(widest, row.length), 0)
  return Array.from({ length: width }, (_, index) => ({
    index,
    name: (hasHeader && rows[0]?.[index]?.trim()) || nameColumn(index + 1),
  }))
}

/** Pairs equal names. What somebody has chosen stays. */
export function matchByName(
  columns: readonly FileColumn[],
  fields: readonly Pick<ListElement, 'uuid' | 'name'>[],
  matching: Matching,
): Matching {
  const taken = new Set(Object.values(matching))
  const fieldsByName = new Map(fields.map(field => [foldName(field.name), field.uuid]))
  const found = columns.flatMap(({ index, name }): [string, number][] => {
    const uuid = taken.has(index) ? undefined : fieldsByName.get(foldName(name))
    return uuid === undefined || uuid in matching ? [] : [[uuid, index]]
  })
  return found.length ? { ...matching, ...Object.fromEntries(found) } : matching
}

/** A row that holds nothing for any field makes no entry. */
export function makeEntries(rowCount: number, filled: readonly { uuid: string; column: FieldColumn }[]): NewEntry[] {
  return Array.from({ length: rowCount }, (_, row) => {
    const values = filled.flatMap(({ uuid, column }) =>
      Object.entries(column.values[row] ?? {}).map(([key, value]) => [`${uuid}_${key}`, value]),
    )
    return values.length ? ({ ...Object.fromEntries(values), uuid: createUUID() } as NewEntry) : []
  }).flat()
}
