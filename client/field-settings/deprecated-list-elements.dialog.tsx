/*
 * Lists the archived fields of one list and lets people restore them or delete them for good. The
 * rows come from a loader that runs again when the store reports a change to the fields of the
 * list, and again after a row's own action. Both actions wait for the server before they reload,
 * so that the answer already reflects them.
 */
import { fieldViewOf } from '#client/controls'
import { type Observable, peek, text } from '#client/core'
import { Button, DialogRecords, defineDialog, Empty, iconOf, isConfirmed, ListRow, load } from '#client/ui'
import type { List, ListElement } from '#contract/lists'

/** The archived fields of a list: they come back with their values, or go for good. */
export const DeprecatedListElementsDialog = defineDialog<{ list$: Observable<List> }>(
  'DeprecatedListElementsDialog',
  { size: 'medium', isForm: false },
  ({ list$ }, scope) => {
    const store = scope.service('TavrikStore')
    const listId = peek(list$).id
    const elements = load(scope, () => store.elements({ listId }).loadDeprecated())
    // Covers changes that don't start here, such as a field that is archived or restored
    // elsewhere. The scope owns the subscription, so it doesn't have to be ended by hand.
    scope.own(store.elements({ listId }).subscribe(elements.reload))

    const accessor = ({ uuid }: ListElement) => store.element({ listId, uuid })
    // Waiting for the server matters, because the button reloads the archived fields right after
    // this promise.
    const restore = (element: ListElement) =>
      store.dispatch(accessor(element).restore(), { waitForServerResponse: true })
    async function remove(element: ListElement): Promise<void> {
      // Declining ends without an error, so the button's reload still runs and finds the same
      // fields.
      if (!(await isConfirmed(scope.service('TavrikConfirmService').confirmDeleteElement(element)))) return
      // If this rejects, neither the toast nor the reload follows, and the row stays.
      await store.dispatch(accessor(element).delete(), { waitForServerResponse: true })
      scope.service('ToastService').success(text('LIST_ELEMENTS.DELETE_TOAST_TITLE'))
    }

    return () => (
      <DialogRecords
        title={text('LIST_SETTINGS_DIALOG.TABS.DEPRECATED_ELEMENTS')}
        of={elements}
        empty={
          <Empty
            icon="archive"
            title={text('LIST_ELEMENTS.NONE_ARCHIVED.TITLE')}
            text={text('LIST_ELEMENTS.NONE_ARCHIVED.TEXT')}
          />
        }
      >
        {all =>
          all.map(element => (
            <ListRow
              key={element.uuid}
              icon={iconOf(fieldViewOf(element).iconClassNames)}
              title={element.name}
              actions={
                <>
                  <Button
                    kind="quiet"
                    icon="trash"
                    label={text('PLACE_ARCHIVE.DELETE', { name: element.name })}
                    onPress={() => remove(element).then(elements.reload)}
                  />
                  <Button
                    aria-label={text('PLACE_ARCHIVE.RESTORE_NAMED', { name: element.name })}
                    onPress={() => restore(element).then(elements.reload)}
                  >
                    {text('PLACE_ARCHIVE.RESTORE')}
                  </Button>
                </>
              }
            />
          ))
        }
      </DialogRecords>
    )
  },
)

/**
 * Merged into the interface of '#client/ui', which makes the dialog known there by its name and
 * with its types.
 */
declare module '#client/ui' {
  interface Dialogs {
    DeprecatedListElementsDialog: typeof DeprecatedListElementsDialog
  }
}
