/** Entries that an entry refers to: those of another list, its parts, and those that it waits for. */
import { text } from '#client/core'
import { Icon } from '#client/ui'
import type { EntryReference } from '#contract/entries'
import { type CellProps, defineFieldView, type FieldView, readValue } from '../field-view'
import { foldToRoom, looks } from '../fold-to-room'
import { markFound } from '../text/marked-text'
import { getReferenceName } from './reference-name'

/**
 * An entry without a value gives an empty list, so Cell needs no case of its own for it.
 */
const referencesOf = ({ entry, element }: CellProps): readonly EntryReference[] =>
  readValue(entry, element, 'references_sort') ?? []

/** More of them than a cell has room for would only cost time. */
const maxShown = 12

/**
 * Used for the text drawn and for the names handed to foldToRoom, so both agree, also for a
 * reference whose entry this person may not see.
 */
const nameOf = (reference: EntryReference, { context }: CellProps) => getReferenceName(reference, context.findList)
const sayHidden = ({ deprecated_at }: EntryReference) =>
  text(deprecated_at ? 'CONTROLS.REFERENCES.ERRORS.LIST_IS_DEPRECATED' : 'CONTROLS.REFERENCES.ERRORS.ACCESS_DENIED')

/** Whoever shows it opens the entry that it names. */
const drawReference = (reference: EntryReference, props: CellProps) =>
  reference.ACCESS_DENIED ? (
    <span key={reference.uuid} class="ui-meta" title={sayHidden(reference)}>
      <Icon name={reference.deprecated_at ? 'archive' : 'ban'} />
      {nameOf(reference, props)}
    </span>
  ) : (
    <span
      key={reference.uuid}
      class={`tavrik-reference-item${reference.deprecated_at ? ' tavrik-reference-item-for-deprecated-listentry' : ''}`}
      tavrik-open-list-entry-modal-on-click=""
      list-entry-uuid={reference.uuid}
      title={reference.deprecated_at ? text('ELEMENTCATEGORIES.DEPRECATED_AT') : undefined}
      dir="auto"
    >
      {markFound(nameOf(reference, props), props)}
    </span>
  )

/**
 * The three field types below share this Cell and differ in icon, row and settings. Settings may
 * be left out, as Dependencies does; the property is then undefined.
 */
const view = (
  iconClassNames: string,
  Row: FieldView['Row'],
  Input: FieldView['Input'],
  Settings?: FieldView['Settings'],
): FieldView => ({
  iconClassNames,
  Cell(props) {
    // Kept whole beside the slice because its length is needed at the end. Of 30 references, 12
    // are named and drawn, and foldToRoom still learns that there are 30.
    const all = referencesOf(props)
    const references = all.slice(0, maxShown)
    // Names and drawn items come from the same slice in the same order, so an index means the same
    // reference in both. Filtering only one of them would break that.
    const names = references.map(reference => nameOf(reference, props))
    const drawn = references.map(reference => drawReference(reference, props))
    return foldToRoom(drawn, names, looks.reference, props.room, all.length)
  },
  dialog: 'row',
  Row,
  Input,
  Settings,
})

/**
 * A function, so that the input's module is imported when it is called and not together with this
 * one. All three field types use it.
 */
const input = () => import('./references-input').then(file => file.ReferencesFieldInput)

/**
 * One object spread from three definitions. The first two wrap the view to add how their lines are
 * laid out; Dependencies hands over the view as it is.
 */
export default {
  ...defineFieldView('References', {
    lines: 'references',
    ...view(
      'ti ti-move',
      () => import('./references-row').then(file => file.ReferencesElementControlRows),
      input,
      () => import('./references-settings').then(file => file.ReferencesElementSettings),
    ),
  }),
  ...defineFieldView('Subentries', {
    lines: 'references',
    ...view(
      'ti ti-subitems',
      () => import('../subentries/subentries-row').then(file => file.SubentriesElementControlRows),
      input,
      () => import('../subentries/subentries-settings').then(file => file.SubentriesElementSettings),
    ),
  }),
  ...defineFieldView(
    'Dependencies',
    view(
      'ti ti-gantt-dependency',
      () => import('../dependencies/dependencies-row').then(file => file.DependenciesElementControlRows),
      input,
    ),
  ),
}
