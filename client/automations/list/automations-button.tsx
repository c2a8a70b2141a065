import { component, type Observable, peek, text } from '#client/core'
import { Button, DialogToggle } from '#client/ui'
import type { List } from '#contract/lists'

/** In the bar of a list: what happens in it by itself. */
export const ListAutomationsButton = component<{ list$: Observable<List> }>(
  'tavrikListAutomationsButton',
  ({ list$ }, scope) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const isOffered = scope.service('appConfig').get('supportsAutomations') === true
    const isVisible = () =>
      isOffered && hasPermissionsInResource({ listId: list$.getValue().id, permissions: ['getListAutomations'] })
    const opens = () => dialogs.createDialog('ListAutomationsDialog', { listId: peek(list$).id })
    return () =>
      isVisible() && (
        <DialogToggle opens={opens}>
          <Button kind="quiet" icon="bolt" label={text('AUTOMATIONS')} />
        </DialogToggle>
      )
  },
)
