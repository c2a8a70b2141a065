import './automations.css'
import { omit, pick, uniq } from 'es-toolkit'
import { carryOut, joinNames, ObservableValue, peek, text } from '#client/core'
import { makeSending } from '#client/shell'
import {
  Button,
  DialogContent,
  defineDialog,
  growsWithText,
  iconOf,
  isConfirmed,
  MenuToggle,
  Notice,
  Switch,
} from '#client/ui'
import type { Automation, AutomationAction, AutomationTrigger } from '#contract/automations'
import {
  buildActionPrototype,
  buildTriggerPrototype,
  canAddActionsToAutomation,
  didAutomationExceededConsecutiveErrorCount,
  type ExpressionContext,
  getExpressionContextForAction,
} from '#shared/automations/build'
import {
  getListIdFromStep,
  getListIdsOfSteps,
  getNamedListIds,
  isValidAction,
  isValidTrigger,
} from '#shared/automations/steps'
import { automation as constants } from '#shared/constants/data-model/expressions'
import { createUUID } from '#shared/utils/random'
import { besideOf, type InPane, inPanes } from '../panes/panes'
import { keepChanges } from '../panes/unsaved'
import { makeStepWords } from '../words/step-words'
import { actionOptions, type StepKind, selectKind, triggerOptions } from './kind-choice'
import { PaneHeader } from './pane-header'
import { getCurrentListIdForOrganization } from './select-list'
import { NewStepRow, StepRow } from './step-row'
import { makeWorkingCopy } from './working-copy'

type Proposal = Pick<Automation, 'name' | 'trigger' | 'actions'>
interface AutomationDetailsInput extends InPane {
  organizationId: number
  /** One that exists, or what a new one begins with. */
  automation?: Automation | Partial<Proposal>
}

/** One automation: what sets it off, and what it does then. Everything is saved together. */
const AutomationEditor = defineDialog<AutomationDetailsInput>(
  'AutomationDetailsDialog',
  { size: 'medium', isForm: true },
  (props, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const confirm = scope.service('TavrikConfirmService')
    const { allListsById$ } = scope.service('WorkspacesAndListsLiveCache')
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const beside = besideOf(scope, $dialog, peek(props.beside$))
    const organizationId = peek(props.organizationId$)
    const given: Partial<Automation> = peek(props.automation$) ?? {}
    const isNew = !given.uuid
    const accessor = store.automation({ organizationId, uuid: given.uuid ?? createUUID() })
    const words = makeStepWords(scope)
    const { send, renderFailure } = makeSending(scope)

    const { name$, description$, active$, trigger$, actions$, ...copy } = makeWorkingCopy(given)
    const isStopped$ = ObservableValue(didAutomationExceededConsecutiveErrorCount(given as Automation))

    /** Whoever reads an automation that also works elsewhere may not be allowed to change it. */
    const isReadOnly = () => {
      const { trigger, actions, deprecated_at } = given
      if (deprecated_at) return true
      if (isNew || !trigger || !actions) return false
      const may = (place: object) =>
        hasPermissionsInResource({
          permissions: ['updateOrganizationAutomations', 'updateListAutomations'],
          operator: 'or',
          ...place,
        })
      return !may({ organizationId }) && !getListIdsOfSteps({ trigger, actions }).every(listId => may({ listId }))
    }
    const isSaving$ = ObservableValue(false)
    keepChanges(scope, $dialog, beside, {
      hasChanges: () => !isReadOnly() && Object.keys(copy.readChanges()).length > 0,
      async save(resolve, reject) {
        const changes = copy.readChanges()
        if (copy.findFault()) return
        if (!isNew && !Object.keys(changes).length) {
          reject()
          return
        }
        isSaving$.setValue(true)
        const sent = await send(
          isNew
            ? accessor.create(copy.readFields() as never)
            : accessor.update({
                ...changes,
                ...(changes.actions && { seenActions: given.actions }),
                base: { values: pick(given, ['name', 'description']) },
              } as never),
        )
        isSaving$.setValue(false)
        if (sent) resolve(null)
      },
    })

    // ---- Its steps, each edited beside it
    /** The trigger, the history, or an action by its uuid. */
    const open$ = ObservableValue<string | undefined>(undefined)
    async function openStep<Result>(key: string, make: Parameters<typeof beside.open<Result>>[0]): Promise<Result> {
      try {
        return await beside.open(next => {
          open$.setValue(key)
          return make(next)
        })
      } finally {
        if (peek(open$) === key) open$.setValue(undefined)
      }
    }
    /** The step that was open until now may have changed what is edited next. */
    const editTrigger = async (trigger?: AutomationTrigger) =>
      trigger$.setValue(
        await openStep('trigger', next =>
          dialogs.createDialog('AutomationTriggerDialog', {
            organizationId,
            trigger: trigger ?? (peek(trigger$) as AutomationTrigger),
            isNew: trigger !== undefined,
            beside: next,
          }),
        ),
      )
    const getContext = (action?: AutomationAction) =>
      getExpressionContextForAction({
        organizationId,
        trigger: trigger$.getValue(),
        actions: actions$.getValue(),
        action,
      })
    async function changeAction(action: AutomationAction): Promise<void> {
      const changed = await openStep(action.uuid, next =>
        dialogs.createDialog('AutomationActionDialog', {
          organizationId,
          action: peek(actions$).find(({ uuid }) => uuid === action.uuid) ?? action,
          expressionContext: getContext(action),
          beside: next,
        }),
      )
      actions$.setValue(peek(actions$).map(other => (other.uuid === changed.uuid ? changed : other)))
    }
    async function addAction({ id: actionType }: StepKind<AutomationAction['type']>): Promise<void> {
      const listId = getCurrentListIdForOrganization(scope, organizationId)
      const uuid = createUUID()
      const added = await openStep(uuid, next => {
        // It goes on from the trigger, also from one that was taken along just now.
        const context = getContext()
        const action = { ...buildActionPrototype({ listId, actionType, context }), uuid }
        const given = { organizationId, action, isNew: true, expressionContext: context, beside: next }
        return dialogs.createDialog('AutomationActionDialog', given)
      })
      actions$.setValue([...peek(actions$), added])
    }
    const chooseTrigger = ({ id: triggerType }: StepKind<AutomationTrigger['type']>) =>
      carryOut(
        editTrigger(
          buildTriggerPrototype({ triggerType, listId: getCurrentListIdForOrganization(scope, organizationId) }),
        ),
      )
    function duplicateAction(action: AutomationAction): void {
      const actions = peek(actions$)
      actions$.setValue(actions.toSpliced(actions.indexOf(action) + 1, 0, { ...action, uuid: createUUID() }))
    }
    async function removeAction({ uuid }: AutomationAction): Promise<void> {
      const question = confirm.confirmDelete({ title: text('AUTOMATION_ACTION_DELETE_CONFIRMATION_TITLE') })
      if (!(await isConfirmed(question))) return
      // What was changed in it goes with it.
      if (peek(open$) === uuid) await beside.finishNext('cancel', $dialog.reasonsToClose.inlineContainerDestroyed)
      actions$.setValue(peek(actions$).filter(action => action.uuid !== uuid))
    }

    // ---- What takes effect at once
    async function reset(): Promise<void> {
      if (isNew) return
      if (await send(accessor.reset())) isStopped$.setValue(false)
    }
    const lacksRights$ = ObservableValue(given.lacksRights === true)
    /** Whoever saved the steps may no longer carry them out: somebody else can lend their rights, once they know to what. */
    async function goOn(): Promise<void> {
      const { name = '', trigger, actions } = given as Automation
      const nameLists = (ids: readonly number[]) =>
        joinNames(ids.flatMap(id => peek(allListsById$)[id]?.name ?? text('CONTROLS.FORMULA_GAPS.OTHER_LISTS')))
      const question = confirm.confirm({
        title: text('CONTROLS.FORMULA_GAPS.GO_ON'),
        text: text('AUTOMATIONS.GO_ON_TEXT', {
          name,
          read: nameLists(getNamedListIds([trigger, actions.map(({ inputs }) => omit(inputs, ['listId']))])),
          written: nameLists(uniq(actions.flatMap(action => getListIdFromStep(action, { trigger, actions }) ?? []))),
        }),
        okButtonText: text('BUTTONS.CONTINUE'),
      })
      if (!(await isConfirmed(question)) || !(await send(accessor.update({ trigger, actions } as never)))) return
      lacksRights$.setValue(false)
      if (peek(isStopped$)) await reset()
    }
    async function remove(): Promise<void> {
      const question = confirm.confirmDelete({
        title: text('AUTOMATION_DELETE_CONFIRMATION_TITLE'),
        text: text('AUTOMATION_DELETE_CONFIRMATION_MESSAGE'),
      })
      if (!(await isConfirmed(question)) || !(await send(accessor.deprecate()))) return
      // What was changed in it is of no use to anybody now.
      await $dialog.finish(null)
    }
    const toggleHistory = () => {
      if (peek(open$) === 'history') void beside.finishNext('cancel')
      else showHistory()
    }
    const showHistory = () =>
      carryOut(
        openStep('history', next =>
          dialogs.createDialog('AutomationActivitiesDialog', {
            loadActivities: accessor.loadActivities,
            showAutomationDetails: false,
            beside: next,
          }),
        ),
      )

    // ---- What it looks like
    const summary$ = scope.AsyncComputedObservableValue(
      [trigger$],
      async trigger => (trigger && isValidTrigger(trigger) ? await words.getTriggerSummary(trigger) : '') ?? '',
      '',
    )
    const renderTrigger = (trigger: AutomationTrigger) => (
      <StepRow
        icon="bolt"
        color="yellow"
        title={words.getTriggerTitle(trigger)}
        context={summary$.getValue()}
        fault={isValidTrigger(trigger) ? undefined : text('AUTOMATIONS.INCOMPLETE')}
        isOpen={open$.getValue() === 'trigger'}
        isDisabled={isReadOnly()}
        onPress={() => carryOut(editTrigger())}
      />
    )
    function findFaultInAction(action: AutomationAction, context: ExpressionContext): string | undefined {
      if (!isValidAction(action, context.automation)) return text('AUTOMATIONS.INCOMPLETE')
      return words.setsMissingFields(action, context) ? text('AUTOMATION_UNKNOWN_ELEMENT_DESCRIPTION') : undefined
    }
    function renderAction(action: AutomationAction) {
      const context = getContext(action)
      const canAdd = canAddActionsToAutomation({ actions: actions$.getValue() })
      const items = () => [
        canAdd && {
          title: text('AUTOMATION_ACTION_OPTION_DUPLICATE_TITLE'),
          icon: 'copy' as const,
          onPress: () => duplicateAction(action),
        },
        {
          title: text('AUTOMATION_ACTION_OPTION_DELETE_TITLE'),
          icon: 'trash' as const,
          isDanger: true,
          onPress: () => void removeAction(action),
        },
      ]
      return (
        <StepRow
          key={action.uuid}
          icon={iconOf(actionOptions.find(({ id }) => id === action.type)?.iconClassNames) ?? 'bolt'}
          color="grey"
          title={words.getActionTitle(action, context)}
          context={words.getListContextForStep(action, context)}
          fault={findFaultInAction(action, context)}
          isOpen={open$.getValue() === action.uuid}
          isDisabled={isReadOnly()}
          onPress={() => carryOut(changeAction(action))}
        >
          {!isReadOnly() && (
            <MenuToggle items={items}>
              <Button kind="quiet" icon="dots" label={text('AUTOMATIONS.MORE')} />
            </MenuToggle>
          )}
        </StepRow>
      )
    }

    return () => {
      const isFixed = isReadOnly()
      const lacksRights = lacksRights$.getValue()
      const isStopped = isStopped$.getValue() || lacksRights
      const trigger = trigger$.getValue()
      const actions = actions$.getValue()
      const isStepOpen = open$.getValue() !== undefined && open$.getValue() !== 'history'
      return (
        <>
          <PaneHeader
            title={text(isNew ? 'AUTOMATION_CREATE' : 'AUTOMATION')}
            isPane={beside.isPane}
            submit={isFixed ? undefined : text('BUTTONS.SAVE')}
            canSubmit={!copy.findFault()}
            isSecondary={isStepOpen}
            isBusy={isSaving$.getValue()}
          />
          <DialogContent class="tavrik-automation">
            <div class="tavrik-automation__head">
              <textarea
                ref={growsWithText}
                class="tavrik-automation__name"
                rows={1}
                dir="auto"
                maxLength={1000}
                aria-label={text('AUTOMATIONS.NAME')}
                placeholder={text('AUTOMATIONS.NAME_PLACEHOLDER')}
                readOnly={isFixed}
                autofocus={isNew && !given.name}
                value={name$.getValue()}
                onKeyDown={event => event.key === 'Enter' && !event.isComposing && event.preventDefault()}
                // Only a paste brings several lines.
                onInput={event => name$.setValue(event.currentTarget.value.replace(/\s*\n\s*/g, ' '))}
              />
              {/* biome-ignore lint/a11y/noLabelWithoutControl: the switch is its child */}
              <label class="tavrik-automation__active">
                {text('AUTOMATIONS.ACTIVE')}
                <Switch
                  value={active$.getValue() && !isStopped}
                  onChange={active => active$.setValue(active)}
                  isDisabled={isStopped || isFixed}
                />
              </label>
            </div>
            {(!isFixed || description$.getValue()) && (
              <input
                class="tavrik-automation__description"
                dir="auto"
                maxLength={10_000}
                aria-label={text('AUTOMATIONS.DESCRIPTION')}
                placeholder={text('AUTOMATIONS.DESCRIPTION_PLACEHOLDER')}
                readOnly={isFixed}
                value={description$.getValue()}
                onInput={event => description$.setValue(event.currentTarget.value)}
              />
            )}
            {renderFailure()}
            {isFixed && (
              <Notice icon="lock">{text(given.deprecated_at ? 'AUTOMATIONS.DELETED' : 'AUTOMATIONS.READ_ONLY')}</Notice>
            )}
            {lacksRights && (
              <Notice
                kind="error"
                icon="alert-triangle"
                action={!isFixed && <Button onPress={goOn}>{text('CONTROLS.FORMULA_GAPS.GO_ON')}</Button>}
              >
                {text('AUTOMATIONS.LACKS_RIGHTS')}
              </Notice>
            )}
            {isStopped && !lacksRights && (
              <Notice
                kind="error"
                icon="alert-triangle"
                action={!isFixed && <Button onPress={reset}>{text('AUTOMATIONS.RESET')}</Button>}
              >
                {text('AUTOMATIONS.STOPPED', { count: constants.MAX_CONSECUTIVE_ERROR_COUNT })}
              </Notice>
            )}
            <h3 class="ui-subheading">{text('AUTOMATIONS.WHEN')}</h3>
            <ol class="tavrik-steps">
              {trigger ? (
                renderTrigger(trigger)
              ) : (
                <NewStepRow
                  icon="bolt"
                  title={text('AUTOMATIONS.CHOOSE_TRIGGER')}
                  opens={() => selectKind(dialogs, triggerOptions, undefined)}
                  onChoose={chooseTrigger}
                />
              )}
            </ol>
            <h3 class="ui-subheading">{text('AUTOMATIONS.THEN')}</h3>
            <ol class="tavrik-steps">
              {actions.map(renderAction)}
              {!isFixed && canAddActionsToAutomation({ actions }) && (
                <NewStepRow
                  icon="plus"
                  title={text('AUTOMATIONS.ADD_ACTION')}
                  opens={() => selectKind(dialogs, actionOptions, undefined)}
                  onChoose={kind => carryOut(addAction(kind))}
                />
              )}
            </ol>
            {!isFixed && !isStepOpen && (trigger || name$.getValue()) && (
              <p class="ui-field__hint tavrik-automation__fault" role="status">
                {copy.findFault()}
              </p>
            )}
          </DialogContent>
          {!isNew && (
            <footer class="tavrik-automation__foot">
              <Button
                kind="quiet"
                icon="history"
                aria-expanded={open$.getValue() === 'history'}
                onPress={toggleHistory}
              >
                {text('AUTOMATIONS.HISTORY')}
              </Button>
              <span class="ui-push" />
              {!isFixed && (
                <Button kind="quiet-danger" onPress={() => void remove()}>
                  {text('AUTOMATIONS.DELETE')}
                </Button>
              )}
            </footer>
          )}
        </>
      )
    }
  },
)

export const AutomationDetailsDialog = inPanes('AutomationDetailsDialog', AutomationEditor)

declare module '#client/ui' {
  interface Dialogs {
    AutomationDetailsDialog: typeof AutomationDetailsDialog
  }
}
