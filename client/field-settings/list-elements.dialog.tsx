/*
 * Shows the fields of one list as a page: primary ones fixed at the top, the others in an order
 * that can be changed by dragging, then the ways to add a field and to see archived ones. The
 * fields are loaded once and then replaced by whatever the store reports, so sorting and archiving
 * only dispatch and keep no order or state of their own here. Dialogs opened from a row share this
 * dialog's container.
 */
import { fieldViewOf } from '#client/controls'
import { type Observable, peek, text, writeWithName } from '#client/core'
import {
  Button,
  DialogContent,
  DialogHeader,
  type DialogOptions,
  DragHandle,
  defineDialog,
  Icon,
  iconOf,
  ListRow,
  ListSection,
  Loaded,
  load,
  Sortable,
  tip,
} from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { offerFieldCommands } from './field-commands'

/** The fields of a list in their order, which can be changed, with the ways to all that is done with them. */
export const ListElementsDialog = defineDialog<{ list$: Observable<List> }>(
  'ListElementsDialog',
  { size: 'medium', isForm: false },
  ({ list$ }, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    // The id is read once and holds for the life of the dialog, while renderField takes the list
    // itself anew at each drawing.
    const listId = peek(list$).id
    const elements = load(scope, () => store.elements({ listId }).load())
    // Later changes go into the same value that the first load fills, so Loaded draws both in the
    // same way.
    scope.own(store.elements({ listId }).subscribe(({ elements: changed }) => elements.setValue(changed)))
    // As wide as the pages around it.
    const asPage: DialogOptions = { containerKey: $dialog.containerKey, size: 'medium' }
    // A function rather than a value, so the permission is asked for at each drawing.
    const maySort = () => hasPermissionsInResource({ listId, permissions: ['reorderListElements'] })

    // Draws the rows of both sections, the fixed one and the sortable one. Archiving has three
    // cases: without the permission there is nothing, with a reason to keep the field there is a
    // lock that tells it, and otherwise there is a button. The drag handle is left out for a
    // primary field, which is not among the sortable items either.
    function renderField(element: ListElement) {
      const place = { scope, list: list$.getValue(), element, containerKey: $dialog.containerKey }
      // One name is asked for, so there is one command at most, and `archive` is undefined if the
      // user may not archive.
      const [archive] = offerFieldCommands(place, ['archive'])
      return (
        <ListRow
          key={element.uuid}
          icon={iconOf(fieldViewOf(element).iconClassNames)}
          title={element.name}
          subTitle={element.description ?? undefined}
          onPress={() =>
            void dialogs.show('ElementSettingsDialog', { list: peek(list$), listElement: element }, asPage)
          }
          actions={
            <>
              {archive?.reason && (
                <span class="ui-meta" {...tip(archive.reason)}>
                  <Icon name="lock" label={archive.reason} />
                </span>
              )}
              {archive && !archive.reason && (
                <Button
                  kind="quiet"
                  icon="archive"
                  label={writeWithName(archive.title, element.name)}
                  onPress={archive.run}
                />
              )}
              {!element.isPrimary && maySort() && <DragHandle name={element.name} />}
            </>
          }
        />
      )
    }

    // The store takes ids where Sortable hands over items. Item 7 dropped with item 4 as `before`
    // sends 7 and 4; with no `before`, -1 is sent as the anchor. Primary fields are not among the
    // items, so none of them can become the anchor.
    const sort = (item: ListElement, before: ListElement | undefined) =>
      store.dispatch(store.elements({ listId }).sort({ toSortId: item.id, beforeAnchorId: before?.id ?? -1 }))

    return () => (
      <>
        <DialogHeader title={text('LIST_SETTINGS_DIALOG.TABS.ELEMENTS')} />
        <DialogContent>
          <Loaded of={elements}>
            {all => {
              // Static fields are left out of both sections. A field whose category is not in the
              // table stays in, as the optional access then gives undefined.
              const own = all.filter(({ elementcategory }) => !elementcategoriesById[elementcategory]?.isStatic)
              return (
                <>
                  <ListSection>{own.filter(({ isPrimary }) => isPrimary).map(renderField)}</ListSection>
                  <ListSection>
                    <Sortable
                      items={own.filter(({ isPrimary }) => !isPrimary)}
                      axis="y"
                      isDisabled={!maySort()}
                      onDrop={({ item, before }) => sort(item, before)}
                    >
                      {renderField}
                    </Sortable>
                  </ListSection>
                  <ListSection>
                    {scope.service('appConfig').get('supportsCreatingCustomElements') &&
                      hasPermissionsInResource({ listId, permissions: ['createListElements'] }) && (
                        <ListRow
                          kind="action"
                          icon="plus"
                          title={text('ELEMENT_SETTINGS.ADD')}
                          onPress={() => void dialogs.show('CreateElementDialog', { listId }, asPage)}
                        />
                      )}
                    {hasPermissionsInResource({ listId, permissions: ['getDeprecatedListElements'] }) && (
                      <ListRow
                        icon="archive"
                        title={text('LIST_SETTINGS_DIALOG.TABS.DEPRECATED_ELEMENTS')}
                        opens="page"
                        onPress={() => void dialogs.show('DeprecatedListElementsDialog', { list$ }, asPage)}
                      />
                    )}
                  </ListSection>
                </>
              )
            }}
          </Loaded>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ListElementsDialog: typeof ListElementsDialog
  }
}
