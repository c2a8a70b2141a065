import type { Scope } from '#client/core'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import type { Dashboard } from '../framework/widgets'

/** The field that places the entries of a list on days: its due date, else its first date. */
export function readDateField(scope: Scope, { virtualElements$ }: Dashboard) {
  const { concretizeVirtualElement } = scope.service('VirtualElementsService')
  const virtualElement = virtualElements$.getValue()?.find(({ resourceRole }) => resourceRole === 'dueDate')
  return (listElements: readonly ListElement[]): ListElement | undefined =>
    virtualElement &&
    (concretizeVirtualElement({ listElements, virtualElement }) ??
      listElements.find(({ elementcategory }) => elementcategory === elementcategoriesByName.Date.id))
}
