import { joinNames, joinSentences, type Scope, text } from '#client/core'
import { findWorkedOut } from '#client/lists'
import { dependsOnField } from '#client/viewModi/framework'
import type { ListElement } from '#contract/lists'
import { viewTypes } from '#shared/views/view-types'

/** Without the field their questions have nowhere to put an answer, and the whole form is closed to everybody. */
export async function findFormsThatAsk(scope: Scope, element: ListElement): Promise<string[]> {
  const views = await scope.service('TavrikStore').listViews({ listId: element.listId }).load()
  return views.filter(view => view.type === viewTypes.FORM && dependsOnField(view, element)).map(({ name }) => name)
}

/** Before a field is archived. Formulas go on without it, and would give other results without a word; forms don't. */
export async function confirmArchiving(scope: Scope, element: ListElement): Promise<true> {
  const confirms = scope.service('TavrikConfirmService')
  const formulas = await findWorkedOut(scope.service('Injector'), element)
  const forms = await findFormsThatAsk(scope, element)
  if (!formulas.length && !forms.length) return confirms.confirmDeprecateElement(element)
  return confirms.confirmDelete({
    title: text('CONFIRM_DELETION.DEPRECATE_ELEMENT.TITLE', { element: element.name }),
    text: joinSentences([
      formulas.length > 0 && text('FIELD_COMMANDS.ARCHIVE_USED', { formulas: joinNames(formulas) }),
      forms.length > 0 && text('FIELD_COMMANDS.ARCHIVE_ASKED', { forms: joinNames(forms) }),
    ]),
    okButtonText: text('BUTTONS.DEPRECATE'),
  })
}
