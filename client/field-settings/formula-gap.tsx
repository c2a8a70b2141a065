/*
 * Explains why a formula has no values and, where the server permits it, offers to go on with the
 * user's own rights. The server is asked only if the field may be changed and its gap is
 * 'noRight'; mayAdopt in the answer decides whether the button shows. Pressing it asks for
 * confirmation, saves the same expression marked with `adopts`, and then hides the notice.
 */
import { explainFormulaGap } from '#client/controls'
import { component, ifRefused, joinNames, ObservableValue, peek, text } from '#client/core'
import { Button, isConfirmed } from '#client/ui'
import type { ListElement } from '#contract/lists'
import { findFormulaGap } from '#shared/expressions/gaps'

/**
 * In the settings of a formula whose values are missing: why. Whoever may change the field, and read what it reads, can let it
 * go on with their own rights, once they have read what it shows, and to whom.
 */
export const FormulaGap = component<{ element: ListElement; canChange: boolean }>(
  'tavrikFormulaGap',
  ({ element$, canChange$ }, scope) => {
    const { allListsById$ } = scope.service('WorkspacesAndListsLiveCache')
    const store = scope.service('TavrikStore')
    const http = scope.service('HttpService')

    const ask = ({ listId, uuid }: ListElement) =>
      http.ask('GET lists/:listAllId/elements/:elementAllId/reach', { listAllId: listId, elementAllId: uuid })
    const none = { mayAdopt: false }
    // `none` is also the starting value, so no button shows before the server has answered.
    const reach$ = scope.AsyncComputedObservableValue(
      [element$, canChange$],
      (element, canChange) =>
        canChange && findFormulaGap(element) === 'noRight' ? ask(element).catch(ifRefused(none)) : none,
      none,
    )
    // Set only after the save has succeeded, so a failed or cancelled attempt leaves the reason
    // and the button in place.
    const isTakenOver$ = ObservableValue(false)

    async function goOn(): Promise<void> {
      const { listId, uuid, name, formulaData } = peek(element$)
      const { expression } = formulaData as { expression: object }
      // The expression is searched as text for the uuid of each field of this list, which spares a
      // walk through its nodes. A matching field without a known child list adds no name.
      const written = JSON.stringify(expression)
      const fields = await store.elements({ listId }).load()
      const lists = fields
        .filter(field => written.includes(field.uuid))
        .flatMap(({ elementData }) => peek(allListsById$)[elementData?.childList?.id ?? 0]?.name ?? [])
      // The Set names a list once even if two fields lead to it. With no name found, general words
      // stand in.
      const question = scope.service('TavrikConfirmService').confirm({
        title: text('CONTROLS.FORMULA_GAPS.GO_ON'),
        text: text('CONTROLS.FORMULA_GAPS.GO_ON_TEXT', {
          field: name,
          lists: joinNames([...new Set(lists)]) || text('CONTROLS.FORMULA_GAPS.OTHER_LISTS'),
          list: peek(allListsById$)[listId]?.name ?? '',
        }),
        okButtonText: text('BUTTONS.CONTINUE'),
      })
      if (!(await isConfirmed(question))) return
      await store.dispatch(store.element({ listId, uuid }).update({ formulaData: { expression, adopts: true } }))
      isTakenOver$.setValue(true)
    }
    return () => {
      const element = element$.getValue()
      const reason = explainFormulaGap(element)
      if (!reason || isTakenOver$.getValue()) return null
      return (
        <>
          <p class="ui-muted">{reason}</p>
          {reach$.getValue().mayAdopt && <Button onPress={goOn}>{text('CONTROLS.FORMULA_GAPS.GO_ON')}</Button>}
        </>
      )
    }
  },
)
