/**
 * How people see and edit the values of one field type. A file `<type>/<type>.field.tsx` holds it, and is found by its
 * name:
 *
 *     export default defineFieldView('Number', { iconClassNames: 'ti ti-number', isNumber: true, Cell: NumberCell,
 * editor: numberEditor })
 */
import type { ComponentChildren } from 'preact'
import type { Observable } from '#client/core'
import type { EntryValueTypes, ListEntry, NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { FieldTypeName } from '#shared/elements/element-categories'
import type { GeneralSettings } from '#shared/settings/settings'
import type { TaskData } from '#shared/tasks/tasks'

/** Who reads the values, and when. */
export interface CellContext {
  settings: GeneralSettings
  timezone?: string | null
  taskData: TaskData | null
  /** The person's role lets him change no values. */
  isReadOnly?: boolean
  /** Changes with every full minute. */
  now$: Observable<number>
  /** Answers false when that failed; the person was told then, and can try again. */
  save(entry: ListEntry, values: NewEntry): Promise<unknown>
}

export interface CellProps {
  entry: ListEntry
  element: ListElement
  reader: CellContext
}

/** A line in which a value is typed, right where it stands. */
export interface LineEditor {
  inputMode?: 'decimal' | 'url'
  placeholder(): string
  /** `initialInput`: what somebody typed to begin with. */
  write(props: CellProps, initialInput: string | undefined): string
  /** What is to be saved; null when it is what it was. A wrong input answers with what is wrong. */
  read(typed: string, props: CellProps): NewEntry | null | { error: string }
  /** False for a value that a line would spoil, such as a text with headings. */
  canEdit?(props: CellProps): boolean
}

export interface FieldView {
  iconClassNames: string
  /** Its values stand at the end of their column. */
  isNumber?: true
  /** Called for every cell in sight while people scroll: a plain function, without a state of its own. */
  Cell(props: CellProps): ComponentChildren
  /** The value in words, for the tip of a cell that is too narrow and for the clipboard. */
  text?(props: CellProps): string
  editor?: LineEditor
  /** Changes at a press, without an editor. */
  toggle?(props: CellProps): NewEntry
}

export type FieldViews = { readonly [Name in FieldTypeName]?: FieldView }

export const defineFieldView = (names: FieldTypeName | readonly FieldTypeName[], view: FieldView): FieldViews =>
  Object.fromEntries([names].flat().map(name => [name, view]))

/** `readValue(entry, element, 'text')` */
export const readValue = <Key extends keyof EntryValueTypes>(
  entry: NewEntry,
  { uuid }: Pick<ListElement, 'uuid'>,
  key: Key,
): EntryValueTypes[Key] | undefined =>
  (entry as Record<string, unknown>)[`${uuid}_${key}`] as EntryValueTypes[Key] | undefined

/** `valuesFor(element, { number: 4 })`: ready to be saved. */
export const valuesFor = ({ uuid }: Pick<ListElement, 'uuid'>, values: Partial<EntryValueTypes>): NewEntry =>
  Object.fromEntries(Object.entries(values).map(([key, value]) => [`${uuid}_${key}`, value])) as NewEntry
