import './automations.css'
import { isEqual } from 'es-toolkit'
import { Choice, fieldViewOf } from '#client/controls'
import { component, joinNames, ObservableValue, peek, text } from '#client/core'
import { DefaultListFilter, ListFilter } from '#client/filters'
import { DialogContent, defineDialog, Field, isConfirmed, multiSelectDialog, Notice } from '#client/ui'
import type { AutomationTrigger } from '#contract/automations'
import type { List, ListElement } from '#contract/lists'
import { getListIdFromStep, isValidTrigger } from '#shared/automations/steps'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { buildConstantExpression } from '#shared/expressions/build'
import { constantOf } from '#shared/expressions/nodes'
import { dependsOnToday, type FilterTree, isFilterEmpty } from '#shared/filters/filter-tree'
import { besideOf, type InPane } from '../panes/panes'
import { keepChanges } from '../panes/unsaved'
import { followFields } from '../words/fields-of'
import { KindChoice, triggerOptions } from './kind-choice'
import { ListChoice } from './list-choice'
import { PaneHeader } from './pane-header'

interface AutomationTriggerInput extends InPane {
  organizationId: number
  trigger: AutomationTrigger
  /** The automation had none. */
  isNew: boolean
}
interface SettingsProps {
  trigger: AutomationTrigger
  list: List
  elements: readonly ListElement[]
  onChange: (inputs: AutomationTrigger['inputs']) => void
}

/** What sets an automation off: its kind, the list that it watches, and what has to happen there. */
export const AutomationTriggerDialog = defineDialog<AutomationTriggerInput, AutomationTrigger>(
  'AutomationTriggerDialog',
  { size: 'medium', isForm: true },
  (props, scope, $dialog) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const { allListsById$ } = scope.service('WorkspacesAndListsLiveCache')
    const beside = besideOf(scope, $dialog, peek(props.beside$))
    const before = peek(props.trigger$)
    const trigger$ = ObservableValue(before)
    const fieldsOf = followFields(scope)
    const isComplete = () => isValidTrigger(trigger$.getValue())
    const isRefused$ = keepChanges(scope, $dialog, beside, {
      hasChanges: () => !isEqual(peek(trigger$), before),
      isComplete,
      isNew: peek(props.isNew$),
      save: resolve => {
        if (isComplete()) resolve(peek(trigger$))
      },
    })

    const setInputs = (inputs: AutomationTrigger['inputs']) => trigger$.setValue({ ...peek(trigger$), inputs })
    async function changeKind(type: AutomationTrigger['type']): Promise<void> {
      if (type === peek(trigger$).type) return
      const question = scope.service('TavrikConfirmService').confirmDelete({
        title: text('AUTOMATION_TRIGGER_CHANGE_TYPE_CONFIRMATION_TITLE'),
        text: text('AUTOMATION_TRIGGER_CHANGE_TYPE_CONFIRMATION_MESSAGE'),
        okButtonText: text('BUTTONS.CHANGE'),
      })
      if (await isConfirmed(question)) trigger$.setValue({ type, inputs: {} })
    }
    /** Filters and watched fields belong to one list, and go with it. */
    const changeList = ({ id }: List) => {
      if (id !== getListIdFromStep(peek(trigger$))) setInputs({ listId: buildConstantExpression(id) })
    }

    return () => {
      const trigger = trigger$.getValue()
      const listId = getListIdFromStep(trigger)
      const list = allListsById$.getValue()[listId ?? Number.NaN]
      const elements = fieldsOf(listId)
      const settings = list && elements && { trigger, list, elements, onChange: setInputs }
      return (
        <>
          <PaneHeader
            title={text('AUTOMATION_TRIGGER')}
            isPane={beside.isPane}
            submit={text('BUTTONS.SAVE')}
            canSubmit={isComplete()}
          />
          <DialogContent class="tavrik-automation-side">
            {isRefused$.getValue() && !isComplete() && <Notice kind="warning">{text('AUTOMATIONS.INCOMPLETE')}</Notice>}
            <KindChoice
              dialogs={dialogs}
              label={text('AUTOMATION_TRIGGER')}
              options={triggerOptions}
              chosen={trigger.type}
              onChange={({ id }) => void changeKind(id)}
            />
            <ListChoice organizationId={props.organizationId$.getValue()} listId={listId} onChange={changeList} />
            {settings && trigger.type === 'matched-entry-trigger' && <MatchedEntrySettings {...settings} />}
            {settings && trigger.type === 'updated-entry-trigger' && <UpdatedEntrySettings {...settings} />}
          </DialogContent>
        </>
      )
    }
  },
)

/** What an entry has to meet after the change, before it, or both. */
const MatchedEntrySettings = component<SettingsProps>(
  'tavrikAutomationMatchedEntryTriggerSettings',
  ({ trigger$, list$, elements$, onChange }, scope) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const { currentUser$ } = scope.service('AuthenticationService')
    const stringify = scope.service('stringifyFilterTree')
    type Key = 'fromFilter' | 'toFilter'
    const treeOf = (key: Key) => constantOf(trigger$.getValue().inputs[key]) as FilterTree | undefined

    function take(key: Key, filter: ListFilter): void {
      const { [key]: _, ...others } = peek(trigger$).inputs
      const node = filter.getTotal() > 0 && buildConstantExpression(filter.buildFilterCriteria())
      onChange(node ? { ...others, [key]: node } : others)
    }
    const opens = (key: Key) => () => {
      const list = peek(list$)
      const listElements = peek(elements$)
      const filterTree = treeOf(key)
      const currentUser = peek(currentUser$)
      const filter = filterTree
        ? ListFilter.deserializeFromJSON({ listId: list.id, userId: currentUser?.id, filterTree }, listElements)
        : DefaultListFilter({ currentUser, list })
      return dialogs.createDialog(
        'SelectedFilterDialog',
        {
          list,
          listElements,
          filter,
          onFilterChanged: (changed: ListFilter) => take(key, changed),
          offerToSaveFilter: false,
        },
        { mode: 'dropdown' },
      )
    }
    const sentences = (['toFilter', 'fromFilter'] as const).map(key => ({
      key,
      sentence$: scope.AsyncComputedObservableValue(
        [scope.ComputedObservableValue(() => treeOf(key)), elements$, list$],
        async (filterTree, elements, list) =>
          filterTree && !isFilterEmpty(filterTree) ? stringify({ filterTree, elements, list }) : '',
        '',
      ),
    }))
    return () => (
      <>
        {sentences.flatMap(({ key, sentence$ }) => [
          <Field
            key={key}
            label={text(key === 'toFilter' ? 'AUTOMATIONS.FILTER.TO' : 'AUTOMATIONS.FILTER.FROM')}
            hint={key === 'fromFilter' ? text('AUTOMATIONS.FILTER.HINT') : undefined}
          >
            <Choice opens={opens(key)} onResult={() => {}}>
              <span class={sentence$.getValue() ? undefined : 'ui-muted'} dir="auto">
                {sentence$.getValue() || text('AUTOMATION_FILTER_ANY')}
              </span>
            </Choice>
          </Field>,
          dependsOnToday(treeOf(key)) && (
            <Notice key={`${key} time`}>{text('AUTOMATIONS.FILTER.TIME_SETS_NOTHING_OFF')}</Notice>
          ),
        ])}
      </>
    )
  },
)

/** The fields whose changes count. */
const UpdatedEntrySettings = component<SettingsProps>(
  'tavrikAutomationUpdatedEntryTriggerSettings',
  ({ trigger$, elements$, onChange }, scope) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const options = () =>
      elements$.getValue().filter(({ elementcategory }) => !elementcategoriesById[elementcategory]?.isStatic)
    const uuids = (): readonly string[] => {
      const stored = constantOf(trigger$.getValue().inputs.elementUUIDs)
      return Array.isArray(stored) ? stored : []
    }
    const watched = () => options().filter(({ uuid }) => uuids().includes(uuid))
    const opens = () =>
      multiSelectDialog(
        dialogs,
        {
          options: options(),
          initialOptions: watched(),
          allowEmptySelection: true,
          key: 'uuid',
          displayKey: 'name',
          titleTranslateId: 'AUTOMATIONS.WATCHED_FIELDS',
          getIconClassNamesForOption: element => fieldViewOf(element).iconClassNames,
        },
        { mode: 'dropdown' },
      )
    const take = (chosen: readonly ListElement[]) =>
      onChange({
        ...peek(trigger$).inputs,
        elementUUIDs: chosen.length ? buildConstantExpression(chosen.map(({ uuid }) => uuid)) : null,
      })
    return () => {
      const count = uuids().length
      const shown = count ? watched() : options()
      return (
        <Field label={text('AUTOMATIONS.WATCHED_FIELDS')} hint={joinNames(shown.map(({ name }) => name))}>
          <Choice opens={opens} onResult={take}>
            {count
              ? text('AUTOMATION_TRIGGER_UPDATED_ENTRY_WATCH_ELEMENTS', { count })
              : text('AUTOMATION_TRIGGER_UPDATED_ENTRY_WATCH_ALL_ELEMENTS')}
          </Choice>
        </Field>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    AutomationTriggerDialog: typeof AutomationTriggerDialog
  }
}
