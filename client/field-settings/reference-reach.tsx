import { component, ifRefused, ObservableValue, peek, text } from '#client/core'
import { Button } from '#client/ui'
import type { ListElement } from '#contract/lists'
import { isPaired } from '#shared/elements/elements'

/**
 * In the settings of a field that leads to another list: whoever set it up may have lost their right there. Somebody who has
 * it can let the field go on with theirs.
 */
export const ReferenceReach = component<{ element: ListElement }>('tavrikReferenceReach', ({ element$ }, scope) => {
  const { allListsById$ } = scope.service('WorkspacesAndListsLiveCache')
  const http = scope.service('HttpService')
  const store = scope.service('TavrikStore')
  const { listId, uuid, elementData } = peek(element$)
  const list$ = scope.ComputedObservableValue(() => allListsById$.getValue()[elementData?.childList?.id ?? 0])

  const path = { listAllId: listId, elementAllId: uuid }
  const ask = () => http.ask('GET lists/:listAllId/elements/:elementAllId/reach', path)
  const reach$ = scope.AsyncComputedObservableValue(
    [element$],
    element => (isPaired(element) && peek(list$) ? ask().catch(ifRefused({ isLost: false })) : { isLost: false }),
    { isLost: false },
  )
  const isTakenOver$ = ObservableValue(false)
  async function goOn(): Promise<void> {
    await store.dispatch(store.element({ listId, uuid }).update({ elementData: { ...elementData, adopts: true } }))
    isTakenOver$.setValue(true)
  }
  return () => {
    const list = list$.getValue()
    return list && reach$.getValue().isLost && !isTakenOver$.getValue() ? (
      <>
        <p class="ui-muted">{text('CONTROLS.REFERENCE_LOST', { list: list.name })}</p>
        <Button onPress={goOn}>{text('CONTROLS.FORMULA_GAPS.GO_ON')}</Button>
      </>
    ) : null
  }
})
