import { peek, type Scope, text } from '#client/core'
import type { ListElement } from '#contract/lists'
import type { FilterTerm } from '#shared/filters/filter-tree'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import type { PersonalView } from '../frame/open-view'
import type { ViewTool } from '../frame/view-frame'

const readUserId = ({ settings$ }: PersonalView): number | undefined => {
  const { filterByUserId } = settings$.getValue()
  return typeof filterByUserId === 'number' ? filterByUserId : undefined
}

/** A list that knows no people shows all of its tasks. */
export function onlyMineTerm(frame: PersonalView, listElements: readonly ListElement[]): FilterTerm[] {
  const userId = readUserId(frame)
  const people = frame.findElement('assignments', listElements)
  if (userId === undefined || !people) return []
  return [makeFilterTreeBuilder({ listElements }).term({ elementId: people.id, modus: 'contains', value: [userId] })]
}

/** Leaves the tasks of the user, or shows everybody's. */
export function onlyMineTool(scope: Scope, frame: PersonalView): ViewTool {
  const { currentUser$ } = scope.service('AuthenticationService')
  const isOn = readUserId(frame) !== undefined
  return {
    key: 'mine',
    icon: 'user',
    text: text('PERSONAL_VIEWS.ONLY_MINE'),
    isPressed: isOn,
    onPress: () => frame.saveSettings({ filterByUserId: isOn ? null : peek(currentUser$)?.id }),
  }
}
