/**
 * How users see and change the values of one field type. A file `<type>/<type>.field.tsx` holds it and is found by its
 * name; the core never asks which type it shows:
 *
 *     export default defineFieldView('Number', {
 *       iconClassNames: 'ti ti-number',
 *       isNumber: true,
 *       Cell: NumberCell,
 *       line: numberLine,
 *       Row: () => import('./number-row').then(file => file.NumberRow),
 *       Input: () => import('./number-input').then(file => file.NumberFieldInput),
 *     })
 *
 * What is drawn for every entry in sight (`Cell`, `Card`) is a plain function without a state. All else loads
 * when it is first used.
 */
import { mapValues } from 'es-toolkit'
import type { ComponentChildren, FunctionComponent } from 'preact'
import type { Observable, ObservableValue } from '#client/core'
import type { EntryValueTypes, ListEntry, NewEntry, SeenTexts } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { Reminder } from '#contract/reminders'
import type { FieldTypeName } from '#shared/elements/element-categories'
import type { GeneralSettings } from '#shared/settings/settings'
import type { TaskData } from '#shared/tasks/tasks'

/** Everything besides entry and field that a value is read with. Made once for a list, not once for a cell. */
export interface CellContext {
  settings: GeneralSettings
  timezone?: string | null
  taskData: TaskData | null
  /** The user's role lets them change no values. */
  isReadOnly?: boolean
  /** Changes with every full minute. */
  now$: Observable<number>
  /** The user's own reminder on this date. A drawing that asks follows it. */
  findReminder?(entry: ListEntry, element: ListElement): Reminder | undefined
  /** What the filter of the open list looks for in this field. A drawing that asks follows it. */
  findSearchedTexts?(element: ListElement): readonly string[]
  /** One that the user has, for what its entries are called. A drawing that asks follows it. */
  findList?(id: number): List | undefined
  /** Settles with false when that failed; the user was told then, and can try again. */
  save(entry: Pick<ListEntry, 'listId' | 'uuid'>, values: NewEntry & SeenTexts): Promise<unknown>
}

export interface CellProps {
  entry: ListEntry
  element: ListElement
  context: CellContext
  /** Its width, where it is one line that can't grow. */
  room?: number
  /** Of a date only the time is left to say. */
  isBelowDay?: boolean
}

/** One line of text in which a value is typed, right where it stands. */
export interface LineEditor {
  inputMode?: 'decimal' | 'url'
  placeholder(): string
  /** `initialInput`: what the user typed to begin with. */
  write(props: CellProps, initialInput?: string): string
  /** What is to be saved; null when it is what it was. A wrong input answers with what is wrong. */
  read(typed: string, props: CellProps): NewEntry | null | { error: string }
  /** What the field does not take of it, although it is saved. */
  explainLoss?(typed: string, props: CellProps): string | undefined
  /** False for a value that a line would spoil, such as a text with headings. */
  canEdit?(props: CellProps): boolean
}

/** The value of a field without an entry, by value key as a field keeps its defaults: `{ number: 4 }`. */
export type FieldValue = Partial<EntryValueTypes>

/** The field in the details of an entry: shows the value and changes it in place. */
export interface RowProps {
  list$: Observable<List>
  element: ListElement
  entry$: Observable<ListEntry>
  isReadOnly$?: Observable<boolean>
  /** An empty value shows the field's name instead of what to do. */
  showElementName?: boolean
  showElementIcon?: boolean
  /** In a dialog of its own: it begins with picking. */
  opensPicker?: 'always' | 'whenEmpty'
  /** Further dialogs become pages of the one with this key. */
  dialogContainerKey?: string
  /** Something was chosen in its picker. */
  onPicked?: () => void
  /** In a dialog over a cell: whether Tab leads on to the next one, behind what it chooses in the picker. */
  onTab?: () => boolean
}

/** Edits a value without an entry: in filters, bulk changes, defaults, automations and forms. Saves nothing itself. */
export interface FieldInputProps {
  /** Read for its settings: its categories, its format, the list that it refers to. */
  element$: Observable<ListElement>
  value$: ObservableValue<FieldValue>
  /** Hears of the user's own changes only. */
  onChange?: (value: FieldValue) => void
  label?: string
  placeholder?: string
  autofocus?: boolean
  isDisabled?: boolean
  /** Where its field can get new labels, too. */
  list?: List | undefined
}

/** What a field of this type can be set to besides its name. */
export interface FieldSettingsProps {
  list$: Observable<List>
  /** A working copy, saved by the dialog around it. */
  element$: ObservableValue<ListElement>
  /** A field that is converted gets its values from the old one, so it is asked for less than a new one. */
  occasion: 'creating' | 'changing' | 'converting'
  isReadOnly?: boolean
}

/** A component that loads when it is first shown. */
export type LazyComponent<Props> = () => Promise<FunctionComponent<Props>>

export interface FieldView {
  iconClassNames: string
  /** Its values stand at the end of their column. */
  isNumber?: true
  /** The value whose lines are all that its row holds: while there are none, it has nothing for readers. */
  lines?: 'files' | 'references'
  Cell(props: CellProps): ComponentChildren
  /** On a card. Without one the cell serves there too. */
  Card?(props: CellProps): ComponentChildren
  /** In its narrow column of a line. Without one it is as on a card. */
  Line?(props: CellProps): ComponentChildren
  line?: LineEditor
  /** Changes at a press, without an editor. */
  toggle?(props: CellProps): NewEntry
  /** The dialog that a cell of this type opens, where a line can't hold the value. */
  dialog?: 'date' | 'text' | 'categories' | 'persons' | 'row'
  Row?: LazyComponent<RowProps>
  Input?: LazyComponent<FieldInputProps>
  Settings?: LazyComponent<FieldSettingsProps>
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
export const valuesFor = ({ uuid }: Pick<ListElement, 'uuid'>, values: FieldValue): NewEntry =>
  Object.fromEntries(Object.entries(values).map(([key, value]) => [`${uuid}_${key}`, value])) as NewEntry

/** Other links of this entry, which must be the one from which they were worked out: what others link meanwhile stays. */
export const linksFor = (
  entry: NewEntry,
  element: Pick<ListElement, 'uuid'>,
  links: Pick<FieldValue, 'references' | 'tags'>,
): NewEntry & SeenTexts => ({
  ...valuesFor(element, links),
  seen: valuesFor(element, mapValues(links, (_, key) => readValue(entry, element, key) ?? null) as FieldValue),
})
