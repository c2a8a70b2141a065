/** What the rows of an outline show. A row stays the same one until something in it looks different. */
import { isEqual } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import { numberOf } from '#shared/notebook/outline'
import type { NotesReader } from './notes/notes'
import { hasChildren, walkBelow } from './notes/tree'

export interface OutlineRow {
  key: string
  type: 'title' | 'block' | 'end'
  entry: ListEntry
  /** The title stands on 0. */
  level: number
  /** Such as "2.1", where the notebook numbers its pages and blocks. */
  number: string
  hasChildren: boolean
  isCollapsed: boolean
  isWritten: boolean
  isSelected: boolean
}

interface OutlineRowContext {
  notes: NotesReader
  root: ListEntry | undefined
  isCollapsed(uuid: string): boolean
  isSelected(uuid: string): boolean
  written: string | null
}

export function makeRowCache() {
  let known = new Map<string, OutlineRow>()
  return ({ notes, root, isCollapsed, isSelected, written }: OutlineRowContext): OutlineRow[] => {
    if (!root) return []
    const { text, filesData } = notes.keys
    const looksSame = (one: ListEntry, other: ListEntry) =>
      one === other || (one[text] === other[text] && isEqual(one[filesData], other[filesData]))
    const next = new Map<string, OutlineRow>()
    function add(type: OutlineRow['type'], entry: ListEntry, level: number): OutlineRow {
      const { uuid } = entry
      const row: OutlineRow = {
        key: type === 'end' ? 'end' : uuid,
        type,
        entry,
        level,
        number: type === 'end' ? '' : numberOf(entry, notes),
        hasChildren: hasChildren(notes, entry),
        isCollapsed: type === 'block' && isCollapsed(uuid),
        isWritten: type !== 'end' && written === uuid,
        isSelected: type !== 'end' && isSelected(uuid),
      }
      const before = known.get(row.key)
      const isSame =
        before !== undefined &&
        looksSame(before.entry, entry) &&
        before.type === type &&
        before.level === level &&
        before.number === row.number &&
        before.hasChildren === row.hasChildren &&
        before.isCollapsed === row.isCollapsed &&
        before.isWritten === row.isWritten &&
        before.isSelected === row.isSelected
      const kept = isSame ? before : row
      next.set(kept.key, kept)
      return kept
    }
    const rows = [
      add('title', root, 0),
      ...walkBelow(notes, root, isCollapsed).map(({ entry, level }) => add('block', entry, level)),
      add('end', root, 0),
    ]
    known = next
    return rows
  }
}
