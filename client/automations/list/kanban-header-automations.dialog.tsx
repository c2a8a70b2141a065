import { peek } from '#client/core'
import { defineDialog } from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import { buildMatchedEntryTrigger } from '#shared/automations/build'
import { makeAutomationKanbanHeaderFilter } from '#shared/automations/in-column'
import { filterTermModi } from '#shared/constants/data-model/filters'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { besideOf, type InPane, inPanes } from '../panes/panes'
import { AutomationsPage } from './list-page'

export interface ColumnInput {
  list: List
  /** The field whose values make the columns, and those of this one. */
  headerElement: ListElement
  headerIdentifiers: readonly number[]
}

/** What happens by itself when entries come into a column, and what brings them there. */
const KanbanHeaderAutomations = defineDialog<ColumnInput & InPane>(
  'KanbanHeaderAutomationsDialog',
  { size: 'medium', isForm: false },
  ({ list$, headerElement$, headerIdentifiers$, beside$ }, scope, $dialog) => {
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const headerElement = peek(headerElement$)
    const headerIdentifiers = peek(headerIdentifiers$)
    const listId = peek(list$).id
    const organizationId = scope.service('WorkspacesAndListsLiveCache').getOrganizationIdForList({ listId }) as number
    const isWanted = makeAutomationKanbanHeaderFilter({ organizationId, listId, headerElement, headerIdentifiers })
    const { term, filterTree } = makeFilterTreeBuilder({ listElements: [headerElement] })
    const isHere = term({
      elementId: headerElement.id,
      modus: filterTermModi.EQUALS,
      value: [...headerIdentifiers],
    })
    const trigger = buildMatchedEntryTrigger({ listId, toFilter: filterTree({ terms: [isHere] }) })
    const beside = besideOf(scope, $dialog, peek(beside$))
    return () => (
      <AutomationsPage
        organizationId={organizationId}
        isWanted={isWanted}
        beside={beside}
        canCreate={hasPermissionsInResource({ listId, permissions: ['updateListAutomations'] })}
        propose={async () => ({ trigger })}
      />
    )
  },
)
export const KanbanHeaderAutomationsDialog = inPanes('KanbanHeaderAutomationsDialog', KanbanHeaderAutomations)

declare module '#client/ui' {
  interface Dialogs {
    KanbanHeaderAutomationsDialog: typeof KanbanHeaderAutomationsDialog
  }
}
