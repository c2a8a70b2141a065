import { fieldViewOf } from '#client/controls'
import { joinSentences, ObservableValue, peek, text } from '#client/core'
import { offerUndo } from '#client/shell'
import {
  DialogContent,
  DialogHeader,
  defineDialog,
  type IconName,
  iconOf,
  isConfirmed,
  ListRow,
  ListSection,
} from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesById, type FieldTypeId } from '#shared/elements/element-categories'
import { createUUID } from '#shared/utils/random'

/** The store takes back no more than these at once. */
const maxUndoablePlaces = 1000

type Direction = 'asc' | 'desc'
export interface ViewSorting {
  /** Null: the order that users made by hand. */
  listElement: ListElement | null
  direction: Direction
  /** The list has just got this order by hand: to be taken back in one step with what follows from it. */
  step?: string
}
interface ViewSortingInput {
  list?: List
  listElements: readonly ListElement[]
  initialListElement?: ListElement | null
  initialDirection?: Direction
  isOptionDisabled?: (element: ListElement) => boolean
}

/** How a view sorts its entries. That order can become the one that the list keeps. */
export const TavrikViewSortingDialog = defineDialog<ViewSortingInput, ViewSorting>(
  'TavrikViewSortingDialog',
  { size: 'small', isForm: false },
  (props, scope, $dialog) => {
    const element$ = ObservableValue<ListElement | null>(peek(props.initialListElement$) ?? null)
    const direction$ = ObservableValue<Direction>(peek(props.initialDirection$) ?? 'asc')
    let step: string | undefined
    $dialog.onSubmit(resolve => {
      const listElement = peek(element$)
      resolve({ listElement, direction: listElement ? peek(direction$) : 'asc', ...(step && { step }) })
    })
    function choose(element: ListElement | null): void {
      element$.setValue(element)
      void $dialog.submit()
    }

    async function saveOrder(): Promise<void> {
      const element = peek(element$)
      if (!element) return
      const store = scope.service('TavrikStore')
      const { listId } = element
      const { total } = await store.entries({ listId }).count()
      const canBeUndone = total <= maxUndoablePlaces && (await store.isListAvailableOffline({ listId }))
      const question = scope.service('TavrikConfirmService').confirm({
        title: text('STORE.ACTIONS.SAVE_VOLATILE_LIST_SORT_ORDER'),
        text: joinSentences([
          text('SAVE_VOLATILE_LIST_SORT_ORDER_CONFIRMATION', {
            ...scope.service('AppRules').getTranslateValues({ list: peek(props.list$) }),
          }),
          !canBeUndone && text('BULK_OPERATIONS.CANT_BE_UNDONE'),
        ]),
        okButtonText: text('BUTTONS.SAVE'),
      })
      if (!(await isConfirmed(question))) return
      const orderBy = [
        { elementId: element.id, direction: peek(direction$) },
        { column: 'uuid', direction: 'asc' },
      ]
      step = createUUID()
      await store.dispatch(store.entries({ listId }).saveVolatileSortOrder({ orderBy }), { undoAs: { step } })
      const toasts = scope.service('ToastService')
      const title = text('SAVE_SORT_ORDER_SUCCESS_MESSAGE')
      if (canBeUndone) offerUndo({ TavrikStore: store, ToastService: toasts }, { title })
      else toasts.success(title)
      choose(null)
    }

    const canSaveOrder = () => {
      const [field] = props.listElements$.getValue()
      return scope.service('UserAccessService').can('SAVE_VOLATILE_LIST_SORT_ORDER', { listId: field?.listId })
    }
    const drawDirection = (direction: Direction, icon: IconName, title: string) => (
      <ListRow
        icon={icon}
        title={title}
        isSelected={direction === direction$.getValue()}
        onPress={() => {
          direction$.setValue(direction)
          void $dialog.submit()
        }}
      />
    )
    const drawField = (element: ListElement) => (
      <ListRow
        key={element.uuid}
        icon={iconOf(fieldViewOf(element).iconClassNames)}
        title={element.name}
        isSelected={element.uuid === element$.getValue()?.uuid}
        isDisabled={props.isOptionDisabled(element) ?? false}
        onPress={() => choose(element)}
      />
    )
    const isStatic = ({ elementcategory }: ListElement) =>
      elementcategoriesById[elementcategory as FieldTypeId].isStatic
    return () => {
      const elements = props.listElements$.getValue()
      return (
        <>
          <DialogHeader title={text('KANBAN_VIEW.VIEW_SETTINGS.SORT_BY_ELEMENT')} />
          <DialogContent>
            {element$.getValue() && (
              <ListSection header={text('SORTING.DIRECTION')}>
                {drawDirection('asc', 'sort-ascending', text('TABLE_VIEW.SORT_DIRECTIONS.ASC'))}
                {drawDirection('desc', 'sort-descending', text('TABLE_VIEW.SORT_DIRECTIONS.DESC'))}
                {canSaveOrder() && (
                  <ListRow
                    icon="device-floppy"
                    title={text('STORE.ACTIONS.SAVE_VOLATILE_LIST_SORT_ORDER')}
                    onPress={() => void saveOrder()}
                  />
                )}
              </ListSection>
            )}
            <ListSection>
              <ListRow
                icon="hand-move"
                title={text('SORTING.BY_HAND')}
                isSelected={!element$.getValue()}
                onPress={() => choose(null)}
              />
            </ListSection>
            <ListSection>{elements.filter(element => !isStatic(element)).map(drawField)}</ListSection>
            <ListSection>{elements.filter(isStatic).map(drawField)}</ListSection>
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    TavrikViewSortingDialog: typeof TavrikViewSortingDialog
  }
}
