/**
 * What documents are stored in: the names of their nodes and marks. The editor's schema has exactly these, and store and
 * server take no others, since an editor would delete what it does not know.
 */
export const documentNodes: ReadonlySet<string> = new Set([
  'paragraph',
  'heading',
  'hardBreak',
  'bulletList',
  'orderedList',
  'listItem',
  'table',
  'tableRow',
  'tableHeader',
  'tableCell',
  'imageBlock',
  'embedLink',
  'badge',
])
export const documentMarks: ReadonlySet<string> = new Set([
  'bold',
  'italic',
  'underline',
  'strike',
  'code',
  'textStyle',
  'highlight',
  'link',
  'commentMark',
])
/** What may stand in what, as the shared text keeps it: the kind of a line is an attribute of its marker. */
export const sharedParts: Readonly<Record<string, ReadonlySet<string>>> = {
  text: new Set(['line', 'table', 'imageBlock', 'embedLink', 'hardBreak', 'badge']),
  table: new Set(['tableRow']),
  tableRow: new Set(['tableCell']),
}
