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
