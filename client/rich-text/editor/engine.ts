/** What toolbar, keys and dialogs ask of an editor, whichever of the two it is. */
import type { Observable } from '#client/core'
import type { StoredFile } from '#contract/files'

/** Those of them that stand in the toolbar have a button there, the others are in its menu. */
export const formats = [
  'heading1',
  'heading2',
  'heading3',
  'bold',
  'italic',
  'strike',
  'highlight',
  'bulletList',
  'orderedList',
  'quote',
  'code',
  'codeBlock',
  'divider',
] as const
export type Format = (typeof formats)[number]

export const tableChanges = [
  'addRowBefore',
  'addRowAfter',
  'addColumnBefore',
  'addColumnAfter',
  'deleteRow',
  'deleteColumn',
  'deleteTable',
] as const
export type TableChange = (typeof tableChanges)[number]

/** Behind the text, or where somebody has pressed. */
export type CaretPlace = 'end' | { x: number; y: number }

export interface TextEngine {
  /** Those that hold where the caret stands. */
  readonly active$: Observable<ReadonlySet<Format>>
  toggle(format: Format): void
  getSelectedText(): string
  /** Without a place the caret stays where it was. */
  focus(place?: CaretPlace): void
  insertText(text: string): void
  /** Takes the place of what is selected. A link that is marked shows what it leads to. */
  insertLink(link: { url: string; text: string; isMarked?: boolean }): void
  insertImage(image: { url: string; alt: string }): void
  insertFormula(formula: string): void
  /** A new table, or the one in which the caret stands. */
  editTable(): void
  /** What can be done to the table around the caret where it stands. */
  getTableChanges(): readonly TableChange[]
  changeTable(change: TableChange): void
  /** Gives pictures of this address another one. No step to take back. */
  replacePictures?(address: string, next: string): void
  undo(): void
  redo(): void
  /** Remembers the place of the caret, and follows it while people write on. What is then inserted stands there. */
  holdPlace(): (insert: () => void) => void
}

/** What each of the two editors takes. */
export interface EngineProps {
  text: string
  label: string
  placeholder?: string
  onText: (text: string) => void
  onReady: (engine: TextEngine) => void
  /** Dropped or pasted. Answers whether it was taken: what stays is text. */
  onTransfer: (data: DataTransfer) => boolean
}

export type UploadFile = (file: File) => Promise<StoredFile>
