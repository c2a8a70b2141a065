import './entry-dialogs.css'
import { fieldViewOf } from '#client/controls'
import { SetValueInput } from '#client/controls/set-value'
import { directive, joinSentences, nameInSentence, ObservableValue, peek, text } from '#client/core'
import type { BulkOperationModus, ChosenValue, SetValueRequest } from '#client/lists'
import {
  DialogContent,
  DialogHeader,
  DialogToggle,
  defineDialog,
  Field,
  Form,
  iconOf,
  isConfirmed,
  ListRow,
  ListSection,
  makeForm,
  Notice,
  selectDialog,
  Tab,
  Tabs,
} from '#client/ui'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById, elementcategoriesByName, type FieldTypeId } from '#shared/elements/element-categories'
import { fitNumberToField } from '#shared/text/numbers'
import { belowItsRow } from '../place-row'

/** What can become of the values that the entries have, in the order of the tabs. */
const BULK_OPERATION_ACTIONS = [
  { mode: 'set', title: 'BULK_OPERATIONS.TABS.SET', label: 'BULK_OPERATIONS.VALUE_TO_SET' },
  { mode: 'add', title: 'BULK_OPERATIONS.TABS.ADD', label: 'BULK_OPERATIONS.VALUE_TO_ADD' },
  { mode: 'remove', title: 'BULK_OPERATIONS.TABS.REMOVE', label: 'BULK_OPERATIONS.VALUE_TO_REMOVE' },
  { mode: 'replace', title: 'BULK_OPERATIONS.TABS.REPLACE', label: 'BULK_OPERATIONS.VALUE_TO_REPLACE' },
] as const

/** Only a field that holds several gets or loses single ones. */
const listTypes: ReadonlySet<string> = new Set(['Categories', 'References', 'Persons'])

function findModes({ elementcategory, elementData }: ListElement): readonly BulkOperationModus[] {
  const { name, canSet, canAdd, canRemove, canReplace } = elementcategoriesById[elementcategory as FieldTypeId]
  const isDivisible = !listTypes.has(name) || elementData?.multiple === true
  const can = { set: canSet, add: canAdd && isDivisible, remove: canRemove && isDivisible, replace: canReplace }
  return BULK_OPERATION_ACTIONS.map(({ mode }) => mode).filter(mode => can[mode])
}

/** Then not all of the entries change. */
const isSearched = (mode: BulkOperationModus) => mode === 'replace' || mode === 'remove'

const maxAttempts = 10
const attemptPauseMs = 50

const isEmpty = (value: unknown): boolean =>
  value === undefined || value === null || value === '' || (Array.isArray(value) && value.length === 0)

/** Which field of many entries changes, and how. */
export const SetValueDialog = defineDialog<SetValueRequest, ChosenValue>(
  'SetValueDialog',
  { size: 'small', submitOnEnter: ({ event }) => event.metaKey || event.ctrlKey },
  (props, scope, $dialog) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const { doesElementSupportBulkOperations } = scope.service('BulkOperationService')
    const selectable = peek(props.listElements$).filter(element => doesElementSupportBulkOperations({ element }))
    const selectedElement$ = ObservableValue((peek(props.selectedListElement$) ?? selectable[0]) as ListElement)
    const modes$ = scope.ComputedObservableValue((): readonly BulkOperationModus[] => {
      const element = selectedElement$.getValue()
      return doesElementSupportBulkOperations({ element }) ? findModes(element) : []
    })
    const mode$ = ObservableValue<BulkOperationModus>(peek(modes$)[0] ?? 'set')
    const value$ = ObservableValue<unknown>(null)
    const replaceWith$ = ObservableValue<unknown>(null)
    const form = makeForm(scope)

    const list = peek(props.list$)
    const count = peek(props.numberOfSelectedListEntries$) || peek(props.filteredItemCount$)
    const named = { count, entryName: nameInSentence(list, count) }
    const title = text('BULK_OPERATIONS.CHANGE_VALUE_OF_ENTRIES_BUTTON', named)

    function describeEffect(mode: BulkOperationModus, { name, elementcategory }: ListElement): string {
      const value = peek(value$)
      // Whoever has chosen "Paid" often takes it for ticked.
      if (mode === 'set' && elementcategory === elementcategoriesByName.Checkbox.id)
        return text('BULK_OPERATIONS.CONFIRM_CHECKBOX', { name, checked: value ? 'yes' : 'no' })
      // Who typed the value somewhere else learns here that there is none.
      if (mode === 'set' && isEmpty(value)) return text('BULK_OPERATIONS.CONFIRM_EMPTYING', { name })
      if (isSearched(mode)) return text('BULK_OPERATIONS.CONFIRM_WHERE_FOUND', { name })
      return text('BULK_OPERATIONS.CONFIRM', { ...named, name })
    }

    $dialog.onConfirm(async resolve => {
      const mode = peek(mode$)
      const listElement = peek(selectedElement$)
      // What is no number would empty the field of every entry.
      if (!peek(modes$).includes(mode) || !form.check()) return
      const isUndoable = peek(props.canBeUndone$) !== false
      const effect = describeEffect(mode, listElement)
      const given = peek(mode === 'replace' ? replaceWith$ : value$)
      const losesDecimals = typeof given === 'number' && fitNumberToField(given, listElement) !== given
      const question = scope.service('TavrikConfirmService').confirm({
        title: isSearched(mode) ? text('BUTTONS.CHANGE') : title,
        text: joinSentences([
          effect,
          losesDecimals && text('BULK_OPERATIONS.ONLY_WHOLE'),
          !isUndoable && text('BULK_OPERATIONS.CANT_BE_UNDONE'),
        ]),
        okButtonText: text('BUTTONS.CHANGE'),
      })
      if (!(await isConfirmed(question))) return
      const replacing = mode === 'replace' ? { replaceWith: peek(replaceWith$) } : {}
      resolve({ mode, listElement, value: peek(value$), ...replacing })
    })

    const SelectElementDialog = () =>
      selectDialog(
        dialogs,
        {
          options: selectable,
          initialOption: peek(selectedElement$),
          key: 'uuid',
          displayKey: 'name',
          titleTranslateId: 'BULK_OPERATIONS.ELEMENT_SELECTION_HEADING',
          getIconClassNamesForOption: element => fieldViewOf(element).iconClassNames,
        },
        belowItsRow,
      )
    let values: HTMLElement | undefined
    const holdsValues = directive((element: HTMLElement): undefined => {
      values = element
    })
    /** Whoever chose the field goes on with its value, as soon as the list of fields has left. */
    function select(element: ListElement): void {
      selectedElement$.setValue(element)
      scope.after(0, () => leadToValue(maxAttempts))
    }
    function leadToValue(attemptsLeft: number): void {
      values?.querySelector<HTMLElement>('input, textarea, button, select')?.focus()
      const isThere = values?.contains(document.activeElement)
      if (!isThere && attemptsLeft > 0) scope.after(attemptPauseMs, () => leadToValue(attemptsLeft - 1))
    }
    function drawElement(element: ListElement) {
      const icon = iconOf(fieldViewOf(element).iconClassNames)
      const row = { icon, title: text('BULK_OPERATIONS.FIELD'), right: element.name }
      if (selectable.length < 2) return <ListRow {...row} />
      return (
        <DialogToggle opens={SelectElementDialog} onResult={select}>
          <ListRow {...row} tag="button" opens="dropdown" />
        </DialogToggle>
      )
    }

    return () => {
      const mode = mode$.getValue()
      const modes = modes$.getValue()
      const action = BULK_OPERATION_ACTIONS.find(action => action.mode === mode)
      return (
        <>
          <DialogHeader title={title} submit={text('BUTTONS.CHANGE')} />
          <DialogContent class="tavrik-entry-form">
            <ListSection>{drawElement(selectedElement$.getValue())}</ListSection>
            <Tabs value$={mode$} label={title}>
              {BULK_OPERATION_ACTIONS.map(({ mode, title }) => (
                <Tab key={mode} of={mode} isDisabled={!modes.includes(mode)}>
                  {text(title)}
                </Tab>
              ))}
            </Tabs>
            {modes.includes(mode) ? (
              <Form of={form}>
                <div ref={holdsValues}>
                  <Field label={text(action?.label ?? 'BULK_OPERATIONS.VALUE_TO_SET')}>
                    <SetValueInput
                      list={list}
                      element$={selectedElement$}
                      value$={value$}
                      label={text('BULK_OPERATIONS.VALUE')}
                      // Who came from a column types the value at once.
                      autofocus={peek(props.selectedListElement$) !== undefined}
                      isSearched={isSearched(mode)}
                    />
                  </Field>
                </div>
                {mode === 'replace' && (
                  <Field label={text('BULK_OPERATIONS.REPLACE_WITH')}>
                    <SetValueInput
                      list={list}
                      element$={selectedElement$}
                      value$={replaceWith$}
                      label={text('BULK_OPERATIONS.REPLACE_WITH')}
                    />
                  </Field>
                )}
              </Form>
            ) : (
              <Notice icon="info-circle">{text('BULK_OPERATIONS.NOT_FOR_THIS_FIELD')}</Notice>
            )}
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    SetValueDialog: typeof SetValueDialog
  }
}
