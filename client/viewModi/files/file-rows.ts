/** The rows of a gallery: titles of groups, and as many files beside each other as there is room for. */
import { chunk } from 'es-toolkit'
import type { RowSource } from '#client/ui'
import type { StoredFile } from '#contract/files'

export type FileRow =
  | { type: 'title'; key: string; title: string; count: number }
  | { type: 'files'; key: string; files: readonly StoredFile[] }
  /** Not loaded yet. */
  | { type: 'waiting'; key: string }

interface Layout {
  files: readonly StoredFile[]
  /** That there are in all. */
  total: number
  columnCount: number
  /** Absent without groups. */
  groupOf?: ((file: StoredFile) => string | number) | undefined
  titleOf: (group: string) => string
}

/** Groups that are named by a number, such as an id, come first, rising; the others as their first file does. */
function groupFiles(files: readonly StoredFile[], groupOf: NonNullable<Layout['groupOf']>) {
  const groups: Record<string, StoredFile[]> = {}
  for (const file of files) {
    const group = String(groupOf(file))
    groups[group] ??= []
    groups[group].push(file)
  }
  return Object.entries(groups)
}

export function layOutFiles({ files, total, columnCount, groupOf, titleOf }: Layout): RowSource<FileRow> {
  const rows: FileRow[] = []
  const add = (some: readonly StoredFile[], group: string) => {
    for (const row of chunk([...some], columnCount))
      rows.push({ type: 'files', key: `${group} ${row[0]?.uuid}`, files: row })
  }
  if (columnCount < 1) return sourceOf(rows, 0)
  if (!groupOf) add(files, '')
  else
    for (const [group, some] of groupFiles(files, groupOf)) {
      rows.push({ type: 'title', key: `title ${group}`, title: titleOf(group), count: some.length })
      add(some, group)
    }
  return sourceOf(rows, Math.ceil((total - files.length) / columnCount))
}

/** Those that are still to come take room, so that the whole can be scrolled. */
function sourceOf(rows: readonly FileRow[], waiting: number): RowSource<FileRow> {
  const keyOfWaiting = (index: number) => `waiting ${index}`
  return {
    length: rows.length + Math.max(waiting, 0),
    at: index => rows[index] ?? { type: 'waiting', key: keyOfWaiting(index) },
    keyOf: ({ key }) => key,
    placeOf: key => rows.findIndex(row => row.key === key),
  }
}
