import { Choice } from '#client/controls'
import { component, peek, text } from '#client/core'
import { Field, ResourceIcon } from '#client/ui'
import type { List } from '#contract/lists'
import { selectAutomationList } from './select-list'

interface ListChoiceProps {
  organizationId: number
  listId: number | undefined
  onChange: (list: List) => void
}

/** The list on which a step works, with the workspace in which it lies. */
export const ListChoice = component<ListChoiceProps>(
  'tavrikAutomationListSettings',
  ({ organizationId$, listId$, onChange }, scope) => {
    const { allListsById$, allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
    const findList = (): List | undefined => allListsById$.getValue()[listId$.getValue() ?? Number.NaN]
    const opens = () => selectAutomationList(scope, { organizationId: peek(organizationId$), selectedList: findList() })
    const take = (list: List | null) => {
      if (list) onChange(list)
    }
    return () => {
      const list = findList()
      return (
        <Field label={text('AUTOMATIONS.LIST')}>
          <Choice opens={opens} onResult={take}>
            {list ? (
              <>
                <ResourceIcon resource={list} resourceType="list" size="bare" />
                <span class="ui-truncate" dir="auto">
                  {list.name}
                </span>
                <span class="ui-muted" dir="auto">
                  {allWorkspacesById$.getValue()[list.workspaceId]?.name}
                </span>
              </>
            ) : (
              <span class="ui-muted">
                {text(listId$.getValue() === undefined ? 'AUTOMATIONS.CHOOSE' : 'ERRORS.NOT_FOUND.NAME')}
              </span>
            )}
          </Choice>
        </Field>
      )
    }
  },
)
