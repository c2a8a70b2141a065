import { peek, text } from '#client/core'
import { defineDialog, Empty } from '#client/ui'
import type { FilterTree } from '#contract/entries'
import { buildMatchedEntryTrigger } from '#shared/automations/build'
import { AutomationDetailsDialog } from '../editor/automation-details.dialog'
import type { InPane } from '../panes/panes'

/** A new automation for what begins to match a filter, such as the entries of one column of a board. */
export const CreateAutomationWithMatchedEntryTriggerDialog = defineDialog<
  { listId: number; toFilter: FilterTree } & InPane
>('CreateAutomationWithMatchedEntryTriggerDialog', AutomationDetailsDialog.options, ({ listId$, toFilter$ }, scope) => {
  const listId = peek(listId$)
  const organizationId = scope.service('WorkspacesAndListsLiveCache').getOrganizationIdForList({ listId })
  if (!organizationId)
    return () => <Empty icon="lock" title={text('UI.LOADED.GONE.TITLE')} text={text('UI.LOADED.GONE.TEXT')} />
  const trigger = buildMatchedEntryTrigger({ listId, toFilter: peek(toFilter$) })
  return () => <AutomationDetailsDialog organizationId={organizationId} automation={{ trigger }} />
})

declare module '#client/ui' {
  interface Dialogs {
    CreateAutomationWithMatchedEntryTriggerDialog: typeof CreateAutomationWithMatchedEntryTriggerDialog
  }
}
