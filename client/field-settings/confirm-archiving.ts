import { joinNames, type Scope, text } from '#client/core'
import type { ListElement } from '#contract/lists'
import { findTellingElements } from '#shared/expressions/formulas'

/** Before a field is archived. Formulas go on without it, and would give other results without a word. */
export async function confirmArchiving(scope: Scope, element: ListElement): Promise<true> {
  const confirms = scope.service('TavrikConfirmService')
  const elements = await scope.service('TavrikStore').elements({ listId: element.listId }).load()
  const formulas = findTellingElements(new Set([element.uuid]), elements).map(({ name }) => name)
  if (!formulas.length) return confirms.confirmDeprecateElement(element)
  return confirms.confirmDelete({
    title: text('CONFIRM_DELETION.DEPRECATE_ELEMENT.TITLE', { element: element.name }),
    text: text('FIELD_COMMANDS.ARCHIVE_USED', { formulas: joinNames(formulas) }),
    okButtonText: text('BUTTONS.DEPRECATE'),
  })
}
