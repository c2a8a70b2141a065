export { ClipboardService } from './clipboard'
export { type Delimiter, TavrikCSVService } from './csv'
export { TavrikLuceneService } from './lucene'
export { type ColumnAlignment, type EditedTable, TavrikTableEditorService } from './markdown-table'
