/**
 * A file belongs to what names it: a field of an entry, a comment, a document, the settings of a view, a person whose
 * picture it is. Each area whose records name files says in a file `<area>.file-holder.ts`, as its default export, which
 * ones they name, and who may read such a record: whoever may can open the file, and nobody else.
 */
import type { AllId, ResourceName, Resources } from '#contract/define'
import type { Caller, Database } from '../runtime'

export interface FileReadContext {
  database: Database
  caller: Caller
}

/** Among whose files it is shown. Nowhere, where it only adorns something, or is kept for later. */
export interface ShownIn {
  listId?: number | null
  workspaceId?: number | null
}
/** A part of a record: a field of an entry, by its uuid, or a column. */
export interface HolderPart {
  /** The table of the record. */
  holder: string
  holderId: number
  part: string
}
/** Parts that are no columns. */
export const holderParts = {
  /** It lies in the list or folder itself. */
  laid: 'files',
  /** Nothing names it yet: it waits with whoever brought it, or with the list that a guest has brought it to. */
  waiting: 'upload',
  /** It lies with a person. */
  own: 'own',
  /** The text of a document. */
  document: 'document',
  /** What hangs on a comment. */
  enrichments: 'enrichments',
} as const

export interface Hold extends HolderPart, Required<ShownIn> {
  fileId: number
}

/** By the parts of the record. */
export type NamedFiles = Readonly<Record<string, readonly AllId[]>>

export interface FileHolder<Name extends ResourceName = ResourceName> {
  table: string
  /** For one answer: it may remember what it has looked up. `broughtBy`: whose file it is. */
  openReader(from: FileReadContext): (hold: Hold, broughtBy: number | null) => boolean
  /** The records of which changes tell. Without it whoever writes them says what they name. */
  records?: {
    resources: readonly Name[]
    /** Nobody sees it once it is deleted, or has ended. Until that is taken back, its files wait with whoever did it. */
    endsWhenDeprecated?: true
    /** Nothing, where it names none any more, and nothing can put one back. */
    findNamed(record: Resources[Name]): NamedFiles | undefined
    shownIn?(record: Resources[Name], part: string): ShownIn
    /** What it is a copy of: it holds what that one holds, and no more. */
    findSource?(record: Resources[Name]): HolderPart
  }
}
export const defineFileHolders = <Name extends ResourceName>(
  ...holders: readonly FileHolder<Name>[]
): readonly FileHolder[] => holders as unknown as readonly FileHolder[]

const addresses = /\/api\/v1\/files\/([\w-]+)/g
export const toAllId = (written: string): AllId => (/^\d+$/.test(written) ? Number(written) : written)

/** By their addresses, wherever these stand in the value. */
export function findAddressed(value: unknown): AllId[] {
  const text = typeof value === 'string' ? value : value ? JSON.stringify(value) : ''
  if (!text.includes('/api/v1/files/')) return []
  return [...text.matchAll(addresses)].map(([, written = '']) => toAllId(written))
}

/** Of a record that names some by their ids, and others in its texts and settings. */
export const findNamedIn = <Record extends object>(
  record: Record,
  columns: { ids?: readonly (keyof Record & string)[]; texts?: readonly (keyof Record & string)[] },
): NamedFiles =>
  Object.fromEntries([
    ...(columns.ids ?? []).map(column => [column, record[column] ? [record[column] as AllId] : []]),
    ...(columns.texts ?? []).map(column => [column, findAddressed(record[column])]),
  ])
