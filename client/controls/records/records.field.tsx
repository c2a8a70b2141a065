/** Values that are records of their own, until they have a form of their own: their names in one line. */
import { getListEntryNameForList } from '#client/core'
import type { EntryReference } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import { type CellProps, defineFieldView, type FieldView, type FieldViews, readValue } from '../field-view'

const namedBy = (iconClassNames: string, text: (props: CellProps) => string): FieldView => ({
  iconClassNames,
  Cell: props => (
    <span class="ui-truncate" dir="auto">
      {text(props)}
    </span>
  ),
  text,
})

const nameOf = ({ displayString, id, ACCESS_DENIED }: EntryReference) =>
  ACCESS_DENIED ? '…' : displayString || [getListEntryNameForList(), id].join(' ')
const references = ({ entry, element }: CellProps) =>
  (readValue(entry, element, 'references_sort') ?? []).map(nameOf).join(', ')
const files = ({ entry, element }: CellProps) =>
  ((readValue(entry, element, 'filesData') ?? []) as StoredFile[]).map(({ fileName }) => fileName).join(', ')

export default {
  ...defineFieldView('References', namedBy('ti ti-move', references)),
  ...defineFieldView('Dependencies', namedBy('ti ti-gantt-dependency', references)),
  ...defineFieldView('Subentries', namedBy('ti ti-subitems', references)),
  ...defineFieldView('Files', namedBy('ti ti-attachment', files)),
  ...defineFieldView(
    'Hierarchy',
    namedBy('ti ti-mode-mindmap', ({ entry, element }) => String(readValue(entry, element, 'value') ?? '')),
  ),
} satisfies FieldViews
