/** Brings the list in line with its form: what the fields are called, and in which order a table has them. */
import { allIdOf, component, type Observable, ObservableValue, peek, text } from '#client/core'
import type { OpenListView } from '#client/lists'
import { isConfirmed, ListRow, ListSection, selectDialog } from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import type { ListView as StoredView } from '#contract/views'
import { controlsOf, elementsOf, type FormSettings, readPages } from '#shared/forms/pages'
import { viewTypes } from '#shared/views/view-types'

interface InLineProps {
  view: OpenListView
  list: List
  listElements$: Observable<readonly ListElement[]>
}

export const InLine = component<InLineProps>('tavrikFormInLine', (props, scope) => {
  const view = peek(props.view$)
  const listId = peek(props.list$).id
  const store = scope.service('TavrikStore')
  const dialogs = scope.service('TavrikUiDialogService')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const pages = () =>
    readPages(
      {
        settings: view.settings$.getValue() as FormSettings,
        list: props.list$.getValue(),
        listElements: props.listElements$.getValue(),
      },
      text,
    )
  const differing = () =>
    controlsOf(pages()).flatMap(({ title, element }) =>
      title?.trim() && element && element.name !== title.trim() ? [{ element, name: title.trim() }] : [],
    )
  async function renameFields(): Promise<void> {
    const question = scope.service('TavrikConfirmService').confirm({
      title: text('FORM_SETTINGS.RENAME_FIELDS'),
      text: text('FORM_SETTINGS.RENAME_FIELDS_TEXT'),
    })
    if (!(await isConfirmed(question))) return
    for (const { element, name } of differing())
      await store.dispatch(store.element({ listId, uuid: element.uuid }).update({ name }))
  }
  const tables$ = ObservableValue<readonly StoredView[]>([])
  scope.own(
    store.listViews({ listId }).stream(views => tables$.setValue(views.filter(({ type }) => type === viewTypes.TABLE))),
  )
  async function orderTable(): Promise<void> {
    const tables = peek(tables$)
    const table =
      tables.length === 1
        ? tables[0]
        : await selectDialog<StoredView>(dialogs, {
            title: text('FORM_SETTINGS.WHICH_TABLE'),
            options: tables,
            initialOption: tables[0],
            key: 'uuid',
            displayKey: 'name',
          }).open()
    if (!table) return
    const ViewModel = scope.service('ViewModel')
    const model = new ViewModel(table)
    const order = elementsOf(pages()).map(({ uuid }) => uuid)
    model.setElementOrder([...new Set([...order, ...(model.getElementOrder() ?? [])])])
    await model.save()
    void scope.service('TavrikUrlService').goToViewState({ viewShortId: allIdOf(table) })
  }
  return () => (
    <ListSection>
      {hasPermissionsInResource({ listId, permissions: ['updateListElements'] }) && (
        <ListRow
          icon="forms"
          kind="action"
          title={text('FORM_SETTINGS.RENAME_FIELDS')}
          subTitle={differing().length ? undefined : text('FORM_SETTINGS.FIELDS_AGREE')}
          isDisabled={!differing().length}
          onPress={renameFields}
        />
      )}
      {tables$.getValue().length > 0 && (
        <ListRow icon="table" kind="action" title={text('FORM_SETTINGS.ORDER_TABLE')} onPress={orderTable} />
      )}
    </ListSection>
  )
})
