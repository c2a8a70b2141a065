import { peek, text } from '#client/core'
import { defineDialog, Empty } from '#client/ui'
import type { Automation } from '#contract/automations'
import { isAutomationForList } from '#shared/automations/in-column'
import { getSuggestionsForList } from '#shared/automations/suggestions'
import { besideOf, type InPane, inPanes } from '../panes/panes'
import { AutomationsPage } from './list-page'

/** What happens by itself in a list: the automations that watch it or work in it. */
const ListAutomations = defineDialog<{ listId: number } & InPane>(
  'ListAutomationsDialog',
  { size: 'medium', isForm: false },
  ({ listId$, beside$ }, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const cache = scope.service('WorkspacesAndListsLiveCache')
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const beside = besideOf(scope, $dialog, peek(beside$))
    const listId = peek(listId$)
    const list = peek(cache.allListsById$)[listId]
    const organizationId = list && peek(cache.allWorkspacesById$)[list.workspaceId]?.organizationId
    if (!list || !organizationId)
      return () => <Empty icon="lock" title={text('UI.LOADED.GONE.TITLE')} text={text('UI.LOADED.GONE.TEXT')} />

    const loading = store
      .elements({ listId })
      .load()
      .then(listElements =>
        getSuggestionsForList({
          list,
          listElements,
          userId: scope.service('AuthenticationService').getCurrentUserId(),
          say: text,
        }),
      )
    // Without suggestions a new automation begins with nothing.
    const suggestions = loading.catch(error => {
      console.error('No automations are suggested', error)
      return []
    })
    async function propose(): Promise<Partial<Automation> | undefined> {
      const present = await suggestions
      if (!present.length) return undefined
      const chosen = await dialogs.createDialog('AutomationSuggestionsDialog', { suggestions: present }).open()
      return chosen.automation
    }
    return () => (
      <AutomationsPage
        organizationId={organizationId}
        isWanted={automation => isAutomationForList({ organizationId, listId, automation })}
        beside={beside}
        canCreate={hasPermissionsInResource({ listId, permissions: ['updateListAutomations'] })}
        propose={propose}
      />
    )
  },
)
export const ListAutomationsDialog = inPanes('ListAutomationsDialog', ListAutomations)

declare module '#client/ui' {
  interface Dialogs {
    ListAutomationsDialog: typeof ListAutomationsDialog
  }
}
