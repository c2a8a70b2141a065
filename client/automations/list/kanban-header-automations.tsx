import { component, peek, text } from '#client/core'
import { Button, DialogToggle } from '#client/ui'
import { makeAutomationKanbanHeaderFilter } from '#shared/automations/in-column'
import type { ColumnInput } from './kanban-header-automations.dialog'
import { followAutomations } from './live-automations'

/** In the head of a column: that automations have to do with it. Without any there is nothing. */
export const KanbanHeaderAutomationsButton = component<ColumnInput>(
  'tavrikKanbanHeaderAutomations',
  ({ list$, headerElement$, headerIdentifiers$ }, scope) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const column = { headerElement: peek(headerElement$), headerIdentifiers: peek(headerIdentifiers$) }
    const listId = peek(list$).id
    const organizationId = scope.service('WorkspacesAndListsLiveCache').getOrganizationIdForList({ listId })
    const isWanted = makeAutomationKanbanHeaderFilter({ organizationId, listId, ...column })
    const { state$ } = followAutomations(scope, isWanted)
    return () => {
      const state = state$.getValue()
      const count = state.at === 'loaded' ? state.value.length : 0
      return (
        count > 0 && (
          <DialogToggle
            opens={() => dialogs.createDialog('KanbanHeaderAutomationsDialog', { list: peek(list$), ...column })}
          >
            <Button kind="quiet" size="s" icon="bolt" label={text('AUTOMATIONS.IN_COLUMN', { count })} />
          </DialogToggle>
        )
      )
    }
  },
)
