import './create-list-view.css'
import { allIdOf, ObservableValue, peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, ListRow, ListSection } from '#client/ui'
import type { List } from '#contract/lists'
import type { ListView } from '#contract/views'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'

interface CreateListViewInput {
  list: List
}

/** A press on one of the ways to show a list makes a view of it, named after its type, and opens it. */
export const CreateListViewDialog = defineDialog<CreateListViewInput, ListView>(
  'CreateListViewDialog',
  { size: 'small', isForm: false, bringsField: true, maxHeightInDropdownMode: 900 },
  ({ list$ }, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const urls = scope.service('TavrikUrlService')
    const options = scope
      .service('getTranslatedListViewModes')()
      .filter(({ isSupported }) => isSupported)
    const isCreating$ = ObservableValue(false)

    async function create({ type, title }: (typeof options)[number]): Promise<void> {
      // Pressed twice, it makes one.
      if (peek(isCreating$)) return
      isCreating$.setValue(true)
      try {
        const listId = peek(list$).id
        const view = await store.dispatch(store.listView({ listId, uuid: createUUID() }).create({ type, name: title }))
        void urls.goToViewState({ viewShortId: allIdOf(view) })
        void $dialog.finish(view)
      } catch (error) {
        // It waits for a connection: one more press would make a second one.
        if (TavrikError.from(error).key === 'NOT_AVAILABLE_OFFLINE') void $dialog.cancel()
      } finally {
        isCreating$.setValue(false)
      }
    }
    return () => (
      <>
        <DialogHeader title={text('VIEWS.NEW')} />
        <DialogContent>
          <ListSection footer={text('VIEWS.NEW_IS_PRIVATE')} />
          <ListSection isMenu>
            {options.map(option => (
              <ListRow
                key={option.type}
                role="menuitem"
                title={option.title}
                subTitle={option.description}
                left={<img class="tavrik-new-view__picture" src={option.imageSrc} alt="" />}
                isDisabled={isCreating$.getValue()}
                onPress={() => void create(option)}
              />
            ))}
          </ListSection>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CreateListViewDialog: typeof CreateListViewDialog
  }
}
