/**
 * Edits the value that many entries are to get at once. Bulk changes have a form of their own for the values of each type:
 * texts and numbers as they are, records by their ids.
 */
import { component, type Observable, ObservableValue, peek, text } from '#client/core'
import { Button, Checkbox, DialogToggle } from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesById, type FieldTypeId } from '#shared/elements/element-categories'
import { bulkKeys } from '#shared/entries/bulk-keys'
import { toDialogDates, toFieldValue } from '../date/date-result'
import { FieldInput } from '../field-input'
import type { FieldValue } from '../field-view'

/** What the bulk change gets; of an empty value it is what the entries are emptied with. */
function readBulkValue({ elementcategory }: ListElement, value: FieldValue): unknown {
  const { name, businessDataDefaults } = elementcategoriesById[elementcategory as FieldTypeId]
  const key = bulkKeys[name]
  return key === null ? undefined : (value[key] ?? businessDataDefaults[key])
}

interface SetValueInputProps {
  element$: Observable<ListElement>
  /** Is emptied when the field becomes another one. */
  value$: ObservableValue<unknown>
  label: string
  autofocus?: boolean
  /** What the entries have now, and are to lose. */
  isSearched?: boolean
  list: List
}

export const SetValueInput = component<SetValueInputProps>('tavrikSetValueInput', (props, scope) => {
  const { element$, value$, label$, autofocus$ } = props
  const held$ = ObservableValue<FieldValue>({})
  const typeOf = ({ elementcategory }: ListElement) => elementcategoriesById[elementcategory as FieldTypeId].name
  const set = (value: FieldValue) => {
    held$.setValue(value)
    value$.setValue(readBulkValue(peek(element$), value))
  }
  scope.own(scope.ComputedObservableValue(() => element$.getValue().uuid).stream(() => set({})))

  return () => {
    const label = label$.getValue()
    const type = typeOf(element$.getValue())
    if (type === 'Date') return <DayInput element$={element$} value$={held$} onChange={set} />
    if (type !== 'Subentries') {
      return (
        <FieldInput
          element$={element$}
          value$={held$}
          onChange={set}
          label={label}
          autofocus={autofocus$.getValue()}
          isSearched={props.isSearched$.getValue()}
          list={props.isSearched$.getValue() ? undefined : props.list$.getValue()}
        />
      )
    }
    return (
      <Checkbox value={held$.getValue().connected === true} onChange={connected => set({ connected })}>
        {text('CONNECTED_ENTRIES')}
      </Checkbox>
    )
  }
})

interface DayInputProps {
  element$: Observable<ListElement>
  value$: Observable<FieldValue>
  onChange: (value: FieldValue) => void
}

/** Entries that get a date together get a whole day. */
const DayInput = component<DayInputProps>('tavrikSetDayInput', ({ element$, value$, onChange }, scope) => {
  const dialogs = scope.service('TavrikUiDialogService')
  const dates = scope.service('DateControlService')
  const timezone = scope.service('AuthenticationService').getTimezone()
  const pick = () =>
    dialogs.createDialog(
      'DateEditDialog',
      {
        ...toDialogDates(peek(value$), timezone),
        title: peek(element$).name,
        hasTime: false,
        showHasTime: false,
        showEndDate: false,
        showDuration: false,
        showReminder: false,
      },
      { mode: 'dropdown' },
    )
  return () => (
    <DialogToggle
      opens={pick}
      onResult={({ date }) => onChange(toFieldValue({ date, hasTime: false, endDate: null, duration: null }))}
    >
      <Button icon="calendar">
        {dates.getDisplayString({ startDate: value$.getValue().date }) || text('NO_SELECTION')}
      </Button>
    </DialogToggle>
  )
})
