import { device, ObservableValue, peek } from '#client/core'
import { DialogContent, DialogHeader, defineDialog } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { leaveByTabBehindChoice } from '../edit/leave-by-tab'
import { ElementControlRows } from './element-control-rows'

export interface ElementControlInput {
  list: List
  element: ListElement
  entry: ListEntry
  isReadOnly?: boolean
  /** Then it begins with a search, also where something is chosen already. */
  isTyped?(): boolean
  /** Over a cell: whether Tab leads on to the next one. */
  onTab?(): boolean
}

/** One field of an entry by itself, as its details show it: over a cell that has no room for the value. */
export const ElementControlDialog = defineDialog<ElementControlInput, null>(
  'ElementControlDialog',
  { size: 'small', isForm: true, submitOnEnter: true },
  ({ list$, element$, entry$, isReadOnly$, isTyped, onTab }, scope, $dialog) => {
    const given = peek(entry$)
    const shown$ = ObservableValue<ListEntry>(given)
    const accessor = scope.service('TavrikStore').entry({ listId: given.listId, uuid: given.uuid })
    scope.own(accessor.subscribe(entry => shown$.setValue(entry)))
    if ($dialog.mode === 'dropdown' && !device.isPhone) $dialog.setHeaderVisibility(false)
    // Everything here is saved at once.
    $dialog.onSubmit(resolve => resolve(null))
    const close = () => void $dialog.finish(null)
    const awaitTab = leaveByTabBehindChoice(scope, { onTab: () => onTab(), close })
    /** By the Tab that has chosen it. */
    let isLeaving = false
    const leave = () => {
      isLeaving = onTab() === true
      return isLeaving
    }
    const opensPicker = isTyped() ? 'always' : 'whenEmpty'
    return () => (
      <>
        <DialogHeader title={element$.getValue().name} />
        <DialogContent class="tavrik-element-control-dialog">
          <ElementControlRows
            list$={list$}
            element={element$.getValue()}
            entry$={shown$}
            isReadOnly$={isReadOnly$ as never}
            opensPicker={opensPicker}
            dialogContainerKey={$dialog.containerKey}
            onPicked={() => (isLeaving ? close() : awaitTab())}
            onTab={leave}
          />
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ElementControlDialog: typeof ElementControlDialog
  }
}
