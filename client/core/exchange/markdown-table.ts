/** `TavrikTableEditorService`: tables in markdown as rows of cells, and back. */
import { splitCellsForMarkdownRow } from '#shared/text/markdown-table'
import type { Scope } from '../reactive/scope'

export type ColumnAlignment = 'left' | 'center' | 'right' | null

/** What the table editor takes and gives back. */
export interface EditedTable {
  /** The first row is a head. */
  headerRow: boolean
  rows: string[][]
  columnAlignments: ColumnAlignment[]
}

const convertMarkdownTableToArray = ({ markdownTable }: { markdownTable: string }): string[][] =>
  markdownTable
    .split('\n')
    .map(line => splitCellsForMarkdownRow(line).map(cell => cell.replace(/<br\s*\/>|<br>/g, '\n')))

const writeCell = (value: unknown) =>
  String(value ?? '')
    .replaceAll('\n', '<br>')
    .replaceAll('|', '&#124;')

const convertArrayToMarkdownTable = ({ array }: { array: readonly (readonly unknown[])[] }): string =>
  array.map(row => `| ${row.map(writeCell).join(' | ')} |`).join('\n')

const marks = { center: ':---:', left: ':---', right: '---:' }

function alignmentOf(mark: string): ColumnAlignment {
  if (mark.startsWith(':')) return mark.endsWith(':') ? 'center' : 'left'
  return mark.endsWith(':') ? 'right' : null
}

/** A head of empty cells is none. People edit a bar, not the way it is written. */
export function readTable(markdownTable: string): EditedTable {
  const [head = [], alignments = [], ...rows] = convertMarkdownTableToArray({ markdownTable }).map(row =>
    row.map(cell => cell.replaceAll('&#124;', '|')),
  )
  const headerRow = head.some(Boolean)
  return { headerRow, rows: headerRow ? [head, ...rows] : rows, columnAlignments: alignments.map(alignmentOf) }
}

export function writeTable({ headerRow, rows, columnAlignments }: EditedTable): string {
  const [head = [], ...body] = headerRow ? rows : [(rows[0] ?? []).map(() => ''), ...rows]
  return convertArrayToMarkdownTable({
    array: [head, columnAlignments.map(alignment => (alignment && marks[alignment]) || '---'), ...body],
  })
}

interface Modifying {
  markdownTable: string
  initialCell?: { rowIndex: number; columnIndex: number }
  /** People save without closing the editor, which waits for it. */
  onSaveShortcut?: (markdownTable: string) => unknown
}

export const TavrikTableEditorService = {
  convertMarkdownTableToArray,
  convertArrayToMarkdownTable,
  /** Answers with the table as people left it in the editor, and rejects when they cancel. */
  async modifyMarkdownTable(scope: Scope, { markdownTable, initialCell, onSaveShortcut }: Modifying): Promise<string> {
    const input = {
      ...readTable(markdownTable),
      initialCell,
      canSave: onSaveShortcut !== undefined,
      onSaveShortcut: onSaveShortcut && ((table: EditedTable) => onSaveShortcut(writeTable(table))),
    }
    // The editor belongs to an area above the core, which knows it by name only.
    const dialogs = scope.service('TavrikUiDialogService') as unknown as {
      createDialog(name: string, input: object): { open(): Promise<EditedTable> }
    }
    return writeTable(await dialogs.createDialog('TavrikUiTableEditorDialog', input).open())
  },
}
