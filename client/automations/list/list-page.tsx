import type { ComponentChildren } from 'preact'
import { component, ignoreCancel, ObservableValue, peek, text } from '#client/core'
import { Button, DialogContent, DialogHeader, dialogAround } from '#client/ui'
import type { Automation } from '#contract/automations'
import type { NextPane } from '../panes/panes'
import { AutomationsList } from './automations-list'
import { followAutomations } from './live-automations'

interface AutomationsPageProps {
  organizationId: number
  isWanted: (automation: Automation) => boolean
  beside: NextPane
  canCreate: boolean
  /** What new ones begin with; without it, with nothing. */
  propose?: () => Promise<Partial<Automation> | undefined>
  /** Stands below the list. */
  children?: ComponentChildren
}

/** The automations of a place, and the way into each. */
export const AutomationsPage = component<AutomationsPageProps>('tavrikAutomationsPage', (props, scope) => {
  const { organizationId$, canCreate$, beside$, children$ } = props
  const $dialog = dialogAround(scope)
  const dialogs = scope.service('TavrikUiDialogService')
  const beside = peek(beside$)
  const automations = followAutomations(scope, automation => props.isWanted(automation))
  const openUuid$ = ObservableValue<string | undefined>(undefined)
  // Together with what was opened from it.
  $dialog?.setCloseHandler(async ({ isSubmit, reasonToClose, resolve, reject }) => {
    const { inlineContainerDestroyed, stateChange, replacedDetailsDialogs } = $dialog.reasonsToClose
    const reason = reasonToClose === stateChange ? stateChange : replacedDetailsDialogs
    if (reasonToClose !== inlineContainerDestroyed && !(await beside.finishNext('cancel', reason))) return
    if (isSubmit) resolve(null)
    else reject()
  })

  async function open(automation?: Partial<Automation>): Promise<void> {
    const organizationId = automation?.organizationId ?? peek(organizationId$)
    const uuid = automation?.uuid ?? ''
    let isOpened = false
    const closing = beside.open(next => {
      isOpened = true
      openUuid$.setValue(uuid)
      return dialogs.createDialog('AutomationDetailsDialog', { organizationId, automation, beside: next })
    })
    await closing.catch(ignoreCancel)
    if (isOpened && peek(openUuid$) === uuid) openUuid$.setValue(undefined)
  }
  const create = () => void props.propose().then(open).catch(ignoreCancel)

  return () => {
    const creation = canCreate$.getValue() && (
      <Button kind="quiet" icon="plus" label={text('AUTOMATION_CREATE')} onPress={create} />
    )
    return (
      <>
        <DialogHeader
          title={text('AUTOMATIONS')}
          // Beside a button that adds something it would be a word that takes something back.
          cancel={
            <Button
              kind="quiet"
              icon="x"
              label={text('UI.DIALOG.CLOSE')}
              onPress={() => void $dialog?.cancel($dialog.reasonsToClose.cancelButtonClicked)}
            />
          }
          submit={creation}
        />
        <DialogContent class="tavrik-automations">
          <AutomationsList
            automations={automations}
            openUuid={openUuid$.getValue()}
            canCreate={canCreate$.getValue()}
            onOpen={automation => void open(automation)}
            onCreate={create}
          />
        </DialogContent>
        {children$.getValue()}
      </>
    )
  }
})
