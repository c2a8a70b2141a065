import './automations.css'
import { isEqual } from 'es-toolkit'
import { ObservableValue, peek, text } from '#client/core'
import { DialogContent, defineDialog, Field, isConfirmed, Notice } from '#client/ui'
import type { AutomationAction, Expression } from '#contract/automations'
import type { ListElement } from '#contract/lists'
import { buildEntryPrototypeElementValueForElement, type ExpressionContext } from '#shared/automations/build'
import { getListIdFromStep, isValidAction } from '#shared/automations/steps'
import type { FieldTypeName } from '#shared/elements/element-categories'
import { typeNameOf } from '#shared/entries/rules'
import {
  buildConstantExpression,
  buildEntryPrototypeElementValue,
  buildEntryPrototypeExpression,
  type EntryPrototypeValue,
  isExpression,
} from '#shared/expressions/build'
import { constantOf, type ExpressionNode } from '#shared/expressions/nodes'
import { besideOf, type InPane } from '../panes/panes'
import { keepChanges } from '../panes/unsaved'
import { ElementValuesSettings } from '../values/element-values'
import { AutomationTemplateExpressionEditor } from '../values/text-value'
import { followFields } from '../words/fields-of'
import { makeAutomationPlaceholders } from '../words/placeholders'
import { makeStepWords } from '../words/step-words'
import { EntrySettings } from './entry-settings'
import { actionOptions, KindChoice } from './kind-choice'
import { ListChoice } from './list-choice'
import { PaneHeader } from './pane-header'

interface AutomationActionInput extends InPane {
  organizationId: number
  /** A new one is not yet among the actions of the automation. */
  action: AutomationAction
  isNew?: boolean
  expressionContext: ExpressionContext
}

/** A reference that is to come from the run, and of which nobody has said whence: the field would stay empty. */
function lacksReference({ inputs: { entryPrototype } }: AutomationAction): boolean {
  const values = (entryPrototype?.elementValues ?? []) as readonly EntryPrototypeValue[]
  return values.some(({ value }) => {
    const references = value?.references as ExpressionNode | undefined
    return isExpression(references, 'entry-references-array') && !(references.values as readonly unknown[])?.length
  })
}

/** Stages, labels and references are others in each list. */
const carriedTypes: readonly FieldTypeName[] = ['Textfield', 'Date', 'Persons', 'Number', 'Checkbox', 'Link']
const isSameAs = (element: ListElement) => (other: ListElement) =>
  !element.isPrimary &&
  Boolean(element.resourceRole) &&
  other.resourceRole === element.resourceRole &&
  typeNameOf(other) === typeNameOf(element) &&
  carriedTypes.includes(typeNameOf(element))

/** One thing that an automation does: what kind it is, on which entry it works, and what becomes of that. */
export const AutomationActionDialog = defineDialog<AutomationActionInput, AutomationAction>(
  'AutomationActionDialog',
  { size: 'medium', isForm: true },
  (props, scope, $dialog) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const lists = scope.service('WorkspacesAndListsLiveCache')
    const beside = besideOf(scope, $dialog, peek(props.beside$))
    let before = peek(props.action$)
    const isNew = Boolean(peek(props.isNew$))
    const context = peek(props.expressionContext$)
    const organizationId = peek(props.organizationId$)
    const action$ = ObservableValue(before)
    const words = makeStepWords(scope, followFields(scope))
    const data = makeAutomationPlaceholders(scope, words)
    const isComplete = () =>
      isValidAction(action$.getValue(), context.automation) && !lacksReference(action$.getValue())
    const isRefused$ = keepChanges(scope, $dialog, beside, {
      hasChanges: () => !isEqual(peek(action$), before),
      isComplete,
      isNew,
      save: resolve => {
        if (isComplete()) resolve(peek(action$))
      },
    })

    const set = (inputs: Record<string, Expression | null>) => {
      const action = peek(action$)
      action$.setValue({ ...action, inputs: { ...action.inputs, ...inputs } })
    }
    async function changeKind(type: AutomationAction['type']): Promise<void> {
      if (type === peek(action$).type) return
      const question = scope.service('TavrikConfirmService').confirmDelete({
        title: text('AUTOMATION_ACTION_CHANGE_TYPE_CONFIRMATION_TITLE'),
        text: text('AUTOMATION_ACTION_CHANGE_TYPE_CONFIRMATION_MESSAGE'),
        okButtonText: text('BUTTONS.CHANGE'),
      })
      if (await isConfirmed(question)) action$.setValue({ uuid: before.uuid, type, inputs: {} })
    }

    // A new entry needs a title more than anything else, so its field stands ready.
    let carried: readonly { element: ListElement; value: ExpressionNode }[] = []
    const titleOf = (listId: number | undefined) => words.fieldsOf(listId)?.find(({ isPrimary }) => isPrimary)
    const listId$ = scope.ComputedObservableValue(() => getListIdFromStep(action$.getValue(), context.automation))
    scope.createEffect(() => {
      const { type, inputs } = action$.getValue()
      const title = titleOf(listId$.getValue())
      if (type !== 'create-entry-action' || inputs.entryPrototype || !title) return
      const titleBefore = carried.find(({ element }) => element.isPrimary)?.value
      const entryPrototype = buildEntryPrototypeExpression([
        titleBefore
          ? buildEntryPrototypeElementValue({ element: title, value: titleBefore })
          : buildEntryPrototypeElementValueForElement(title),
        ...carried.flatMap(({ element, value }) => {
          const same = words.fieldsOf(listId$.getValue())?.find(isSameAs(element))
          return same ? buildEntryPrototypeElementValue({ element: same, value }) : []
        }),
      ])
      scope.after(0, () => {
        if (peek(action$).inputs.entryPrototype) return
        const isUntouched = peek(action$) === before
        set({ entryPrototype })
        if (isUntouched) before = peek(action$)
      })
    })

    /** The fields of another list are others, but for the title and those of the same role, such as the due date. */
    function changeList(listId: number): void {
      if (listId === peek(listId$)) return
      const { entryPrototype } = peek(action$).inputs
      const fields = words.fieldsOf(peek(listId$)) ?? []
      const values = (entryPrototype?.elementValues ?? []) as readonly EntryPrototypeValue[]
      if (values.length)
        carried = values.flatMap(({ elementUUID, value }) => {
          const element = fields.find(({ uuid }) => uuid === constantOf(elementUUID))
          return element ? { element, value } : []
        })
      set({ listId: buildConstantExpression(listId), entryPrototype: null })
    }

    return () => {
      const action = action$.getValue()
      const isCreating = action.type === 'create-entry-action'
      return (
        <>
          <PaneHeader
            title={text('AUTOMATION_ACTION')}
            isPane={beside.isPane}
            submit={text(isNew ? 'BUTTONS.ADD' : 'BUTTONS.SAVE')}
            canSubmit={isComplete()}
          />
          <DialogContent class="tavrik-automation-side">
            {isRefused$.getValue() && !isComplete() && <Notice kind="warning">{text('AUTOMATIONS.INCOMPLETE')}</Notice>}
            <KindChoice
              dialogs={dialogs}
              label={text('AUTOMATION_ACTION')}
              options={actionOptions}
              chosen={action.type}
              onChange={({ id }) => void changeKind(id)}
            />
            {isCreating ? (
              <ListChoice
                organizationId={organizationId}
                listId={listId$.getValue()}
                onChange={({ id }) => changeList(id)}
              />
            ) : (
              <EntrySettings
                entry={action.inputs.entryIdentifiers}
                context={context}
                organizationId={organizationId}
                data={data}
                onChange={entryIdentifiers => set({ entryIdentifiers })}
              />
            )}
            {(isCreating || action.type === 'update-entry-action') && (
              <ElementValuesSettings
                action={action}
                context={context}
                words={words}
                data={data}
                onChange={entryPrototype => set({ entryPrototype })}
              />
            )}
            {action.type === 'create-entry-comment-action' && (
              <Field label={text('AUTOMATIONS.MESSAGE')}>
                <AutomationTemplateExpressionEditor
                  label={text('AUTOMATIONS.MESSAGE')}
                  autofocus={isNew}
                  mentionsIn={lists.listsById$.getValue()[listId$.getValue() ?? 0]}
                  expression={action.inputs.message}
                  context={context}
                  data={data}
                  onChange={message => set({ message })}
                />
              </Field>
            )}
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    AutomationActionDialog: typeof AutomationActionDialog
  }
}
