import './values.css'
import { fieldViewOf } from '#client/controls'
import { component, nameInSentence, peek, text } from '#client/core'
import { Button, Checkbox, DialogToggle, selectDialog } from '#client/ui'
import type { AutomationAction, Expression } from '#contract/automations'
import type { ListElement } from '#contract/lists'
import {
  buildEntryPrototypeElementValueForElement,
  type ExpressionContext,
  isSupportedElement,
} from '#shared/automations/build'
import { getListIdFromStep } from '#shared/automations/steps'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { isEntryValueReadOnlyForElement } from '#shared/elements/elements'
import { typeNameOf } from '#shared/entries/rules'
import {
  buildConstantExpression,
  buildEntryPrototypeExpression,
  buildSubentriesElementValueExpression,
  type EntryPrototypeValue,
} from '#shared/expressions/build'
import { constantOf, type ExpressionNode } from '#shared/expressions/nodes'
import type { AutomationPlaceholders } from '../words/placeholders'
import type { StepWords } from '../words/step-words'
import { DateValueEditor } from './date-value'
import { DependenciesValueEditor } from './dependencies-value'
import { ReferencesValueEditor } from './references-value'
import { StaticValue } from './static-value'
import { TextValueEditor } from './text-value'
import { type ValueEditorProps, ValueFrame } from './value-frame'

interface ElementValuesProps {
  action: AutomationAction
  context: ExpressionContext
  words: StepWords
  data: AutomationPlaceholders
  onChange: (entryPrototype: Expression) => void
}

function renderEditor(props: ValueEditorProps, data: AutomationPlaceholders) {
  switch (typeNameOf(props.element)) {
    case 'Textfield':
      return <TextValueEditor {...props} data={data} operand="text" />
    case 'Link':
      return <TextValueEditor {...props} data={data} operand="link" />
    case 'Date':
      return <DateValueEditor {...props} data={data} />
    case 'References':
      return <ReferencesValueEditor {...props} data={data} />
    case 'Dependencies':
      return <DependenciesValueEditor {...props} />
    case 'Subentries':
      return (
        <ValueFrame element={props.element} onRemove={props.onRemove}>
          <Checkbox
            value={Boolean(constantOf(props.expression?.connected))}
            onChange={connected =>
              props.onUpdate(buildSubentriesElementValueExpression({ connected: buildConstantExpression(connected) }))
            }
          >
            {text('AUTOMATIONS.CONNECTED')}
          </Checkbox>
        </ValueFrame>
      )
    default:
      return (
        <ValueFrame element={props.element} onRemove={props.onRemove}>
          <StaticValue {...props} />
        </ValueFrame>
      )
  }
}

/** The fields that an action sets, each with the editor of its type. */
export const ElementValuesSettings = component<ElementValuesProps>(
  'tavrikAutomationElementValuesSettings',
  ({ action$, context$, words$, data$, onChange }, scope) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const { fieldsOf, findList } = peek(words$)
    const data = peek(data$)
    const getListId = () => getListIdFromStep(action$.getValue(), context$.getValue().automation)
    const getValues = () =>
      (action$.getValue().inputs.entryPrototype?.elementValues ?? []) as readonly EntryPrototypeValue[]
    const set = (values: readonly EntryPrototypeValue[]) => onChange(buildEntryPrototypeExpression(values))

    const isSet = ({ uuid }: ListElement) => getValues().some(({ elementUUID }) => constantOf(elementUUID) === uuid)
    const isDisabled = (element: ListElement) =>
      !isSupportedElement(element) || isEntryValueReadOnlyForElement(element) || isSet(element)
    const addField = () => {
      const options = (fieldsOf(getListId()) ?? []).filter(
        ({ elementcategory }) => !elementcategoriesById[elementcategory]?.isStatic,
      )
      if (!options.length) return null
      return selectDialog(
        dialogs,
        {
          options,
          key: 'uuid',
          displayKey: 'name',
          titleTranslateId: 'BULK_OPERATIONS.ELEMENT_SELECTION_HEADING',
          getIconClassNamesForOption: element => fieldViewOf(element).iconClassNames,
          isOptionDisabled: isDisabled,
        },
        { mode: 'dropdown' },
      )
    }

    return () => {
      const listId = getListId()
      const fields = fieldsOf(listId)
      const values = getValues()
      const isNew = action$.getValue().type === 'create-entry-action' ? 'yes' : 'no'
      return (
        <section class="tavrik-automation-values">
          <div>
            <h3 class="ui-strong">{text('AUTOMATIONS.VALUES')}</h3>
            <p class="ui-field__hint">
              {listId === undefined
                ? text('AUTOMATION_SELECT_LIST')
                : text('AUTOMATION_ENTRY_PROTOTYPE_EXPLANATION', { isNew, entry: nameInSentence(findList(listId)) })}
            </p>
          </div>
          {fields &&
            values.map(({ elementUUID, value }, index) => {
              const uuid = constantOf(elementUUID) as string
              const element = fields.find(field => field.uuid === uuid)
              const onRemove = () => set(getValues().filter((_, at) => at !== index))
              const onUpdate = (next: ExpressionNode) =>
                set(getValues().map((pair, at) => (at === index ? { ...pair, value: next } : pair)))
              if (!element || !isSupportedElement(element))
                return (
                  <ValueFrame key={uuid} element={element} onRemove={onRemove}>
                    <p class="ui-field__error">{text('AUTOMATION_UNKNOWN_ELEMENT_DESCRIPTION')}</p>
                  </ValueFrame>
                )
              const props = { element, expression: value, context: context$.getValue(), onUpdate, onRemove }
              return <div key={uuid}>{renderEditor(props, data)}</div>
            })}
          <div class="tavrik-automation-values__add">
            <DialogToggle
              opens={addField}
              onResult={element => set([...getValues(), buildEntryPrototypeElementValueForElement(element)])}
            >
              <Button kind="quiet" icon="plus" disabled={!fields?.length}>
                {text('AUTOMATIONS.ADD_FIELD')}
              </Button>
            </DialogToggle>
          </div>
        </section>
      )
    }
  },
)
