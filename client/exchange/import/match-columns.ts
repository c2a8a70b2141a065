/** Which column of a file fills which field, and the entries that come of it. */
import { isEmptyObject } from 'es-toolkit'
import type { NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { foldName } from '#shared/text/fold-name'
import { createUUID } from '#shared/utils/random'

export interface FileColumn {
  name: string
  cells: string[]
}
/** By the uuid of a field, the place of its column; null where somebody wants none for it. */
export type Matching = Readonly<Record<string, number | null>>
type Rows = readonly (readonly string[])[]

export function findColumns(rows: Rows, hasHeader: boolean, nameColumn: (number: number) => string): FileColumn[] {
  const width = rows.reduce((widest, row) => Math.max(widest, row.length), 0)
  const lines = rows.slice(hasHeader ? 1 : 0)
  return Array.from({ length: width }, (_, index) => ({
    name: (hasHeader && rows[0]?.[index]?.trim()) || nameColumn(index + 1),
    cells: lines.map(line => line[index] ?? ''),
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
  const found = columns.flatMap(({ name }, index): [string, number][] => {
    const uuid = taken.has(index) ? undefined : fieldsByName.get(foldName(name))
    return uuid === undefined || uuid in matching ? [] : [[uuid, index]]
  })
  return found.length ? { ...matching, ...Object.fromEntries(found) } : matching
}

/** A row that holds nothing for any field makes no entry. */
export const makeEntries = (filled: readonly { values: readonly (NewEntry | undefined)[] }[]): NewEntry[] =>
  (filled[0]?.values ?? []).flatMap((_, row): NewEntry | [] => {
    const entry: NewEntry = Object.assign({}, ...filled.map(({ values }) => values[row]))
    return isEmptyObject(entry) ? [] : { ...entry, uuid: createUUID() }
  })
