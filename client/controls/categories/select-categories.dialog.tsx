import './select-categories.css'
import { delay, isEqual } from 'es-toolkit'
import { device, type Observable, ObservableValue, peek, text } from '#client/core'
import { Button, DialogHeader, defineDialog, type OverCell } from '#client/ui'
import type { Category, List, ListElement } from '#contract/lists'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { CategoriesEdit } from './categories-edit'

export interface SelectCategoriesInput {
  list$?: Observable<List>
  /** Followed, so that a category that is made here appears at once. */
  listElement$: Observable<ListElement>
  initial: readonly Category[]
  /** Typed to begin with: it is searched. */
  initialInput?: string
  /** Over a cell: whether Tab leads on to the next one. */
  onTab?(): boolean
  /** Whether there is such a one. */
  leadsOn?: boolean
}

/** Without a connection nobody is kept here for longer. */
const maxCreationMs = 3000

/** The categories of one value. Answers with their ids in the order of the choice; leaving it by a press elsewhere counts. */
export const SelectCategoriesDialog = defineDialog<SelectCategoriesInput, number[]>(
  'SelectCategoriesDialog',
  { size: 'small', isForm: true, submitOnEnter: ({ event }) => event.ctrlKey || event.metaKey },
  (props, scope, $dialog) => {
    const given = peek(props.listElement$)
    const element$ = ObservableValue(given)
    const store = scope.service('TavrikStore')
    const accessor = store.element({ listId: given.listId, uuid: given.uuid })
    scope.own(accessor.subscribe(element => element$.setValue(element)))
    const initial = peek(props.initial$)
    const selected$ = ObservableValue<readonly Category[]>(initial)
    const idsOf = (categories: readonly Category[]) => categories.flatMap(({ id }) => id ?? [])

    let creation: Promise<unknown> = Promise.resolve()
    const untilOffline = () =>
      new Promise<void>(resolve => scope.own(ObservableValue.whenNot(store.isOnline$, () => resolve())))
    $dialog.setCloseHandler(async ({ isCancel, reasonToClose, resolve, reject }) => {
      if (isCancel && reasonToClose !== reasonsToCloseDialog.clickOutside) return reject()
      // Whoever has just typed a new one means it, however long the server takes.
      await Promise.race([creation, delay(maxCreationMs).then(untilOffline)])
      const ids = idsOf(peek(selected$))
      return isEqual(ids, idsOf(initial)) ? reject() : resolve(ids)
    })
    const hasNoHeader = $dialog.mode === 'dropdown' && !device.isPhone
    if (hasNoHeader) $dialog.setHeaderVisibility(false)
    const overCell: OverCell = {
      leave(choose) {
        if (!props.onTab()) return false
        choose()
        void $dialog.submit()
        return true
      },
      close: () => void $dialog.submit(),
      leadsOn: peek(props.leadsOn$) === true,
      makesNew: true,
    }
    /** One is all there is to choose: then the choice is the answer. */
    const finish = () => {
      if (peek(element$).elementData?.multiple === false) void $dialog.submit()
    }
    return () => (
      <>
        <DialogHeader title={element$.getValue().name} submit={text('BUTTONS.SAVE')} />
        <CategoriesEdit
          list$={props.list$}
          listElement$={element$}
          selectedCategories$={selected$}
          initialQuery={props.initialInput$.getValue()}
          showCategorySettingsToggle
          onChange={finish}
          overCell={overCell}
          onCreate={created => {
            creation = created
          }}
        />
        {hasNoHeader && (
          <Button kind="primary" class="tavrik-select-categories__save" onPress={() => $dialog.submit()}>
            {text('BUTTONS.SAVE')}
          </Button>
        )}
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    SelectCategoriesDialog: typeof SelectCategoriesDialog
  }
}
