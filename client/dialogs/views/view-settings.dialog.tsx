import { isEqual, omitBy, pickBy } from 'es-toolkit'
import { allIdOf, carryOut, ObservableValue, peek, text } from '#client/core'
import type { ListFilter } from '#client/filters'
import { isFilterOfView, type OpenListView, readFilterOfView, setFilterOfView } from '#client/lists'
import { findListView } from '#client/lists/views'
import {
  CheckboxRow,
  DialogForm,
  DialogHeader,
  defineDialog,
  isConfirmed,
  ListRow,
  ListSection,
  Loaded,
  load,
  type MenuItems,
  MenuToggle,
  makeForm,
  NameField,
} from '#client/ui'
import type { List } from '#contract/lists'
import { viewTypes } from '#shared/views/view-types'

interface ViewSettingsInput {
  view: OpenListView
  list: List
}

/**
 * The name of a view and how it shows its list. Settings show at once in the open view; cancelling takes them back, and
 * the filter and the name with them.
 */
export const ViewSettingsDialog = defineDialog<ViewSettingsInput, null>(
  'ViewSettingsDialog',
  { size: 'small', maxHeightInDropdownMode: 720 },
  (props, scope, $dialog) => {
    const view = peek(props.view$)
    const list = peek(props.list$)
    const listId = list.id
    const store = scope.service('TavrikStore')
    const urls = scope.service('TavrikUrlService')
    const collection = scope.service('CollectionService')
    const users = scope.service('AuthenticationService')
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const before = { settings: view.settings, filter: collection.getFilter() }
    /** What is still being typed is no name yet. */
    const given = { name: view.name, isPublic: Boolean(view.isPublic) }
    const name$ = ObservableValue(given.name)
    const isPublic$ = ObservableValue(given.isPublic)
    const form = makeForm(scope)
    const views$ = ObservableValue<readonly object[]>([])
    scope.own(store.listViews({ listId }).stream(views => views$.setValue(views)))
    carryOut(scope.service('FilterDialogService').loadSavedFilters())
    const { settings } = findListView(view.type)
    const ofType = load(scope, async () => (await settings?.()) ?? (() => null))
    const modes = scope.service('getTranslatedListViewModes')()
    const offersFilter = modes.find(({ type }) => type === view.type)?.showFilter !== false
    const isOwn = !users.isGuest() && view.userId === users.getCurrentUserId()
    const canCopy = () => !users.isGuest() && hasPermissionsInResource({ listId, permissions: ['createListViews'] })
    const canChange = () => isOwn || hasPermissionsInResource({ listId, permissions: ['updateListViews'] })

    $dialog.setCloseHandler(async ({ isSubmit, reasonToClose, resolve, reject }) => {
      const { cancelButtonClicked, escKeyPress } = $dialog.reasonsToClose
      if (!isSubmit && (reasonToClose === cancelButtonClicked || reasonToClose === escKeyPress)) {
        takeBack()
        if (collection.getFilter() !== before.filter) collection.setFilter(before.filter)
        reject()
        return
      }
      if (isSubmit && !form.check()) return
      if (!(await agreesToClosing())) return
      await save()
      resolve(null)
    })
    /** A form that only its maker sees takes no answers, and with the last one strangers have no way in. */
    async function agreesToClosing(): Promise<boolean> {
      if (view.type !== viewTypes.FORM || !given.isPublic || peek(isPublic$)) return true
      const question = scope.service('TavrikConfirmService').confirm({
        title: text('VIEWS.CLOSE_FORM.TITLE', { name: view.name }),
        text: text('VIEWS.CLOSE_FORM.TEXT'),
        okButtonText: text('BUTTONS.CONTINUE'),
      })
      return isConfirmed(question)
    }
    /** Only what is not saved: the rest are changes of others, or of one's own that cannot be cancelled here any more. */
    function takeBack(): void {
      const saved = view.lastSavedValues.settings
      const isSaved = (_: unknown, name: string) => isEqual(view.settings[name], saved[name])
      view.setSettings({ ...pickBy(view.settings, isSaved), ...omitBy(before.settings, isSaved) })
    }
    async function save(): Promise<void> {
      // Others may have renamed it meanwhile.
      if (peek(name$).trim() !== given.name) view.name = peek(name$).trim() || view.name
      if (peek(isPublic$) !== given.isPublic) {
        view.isPublic = peek(isPublic$)
        // With a shared view go the terms of a filter that nobody else can read.
        const { filter } = findAttached()
        if (filter) setFilterOfView(view, filter)
      }
      view.triggerChange()
      await view.save()
    }

    async function copy(): Promise<void> {
      const source = store.listView({ listId, uuid: view.uuid })
      const usual = text('DEFAULT_NAME_FOR_CLONED_RESOURCE', { name: view.name })
      const name = await scope.service('TavrikConfirmService').prompt({
        title: text('VIEWS.COPY'),
        inputPlaceholder: text('PLACES.NAME'),
        inputValue: usual,
        okButtonText: text('BUTTONS.COPY'),
      })
      // The copy is to show what people see now.
      await save()
      const copied = await store.dispatch(source.copy({ name: name.trim() || usual }))
      void urls.goToViewState({ viewShortId: allIdOf(copied) })
      void $dialog.finish(null)
    }
    async function remove(): Promise<void> {
      // A form that only its maker sees has no link.
      const ofAll = view.type === viewTypes.FORM ? 'form' : 'shared'
      const kind = view.isPublic ? ofAll : 'own'
      const question = scope.service('TavrikConfirmService').confirm({
        title: text('VIEWS.DELETE.TITLE', { name: view.name }),
        text: text('VIEWS.DELETE.TEXT', { kind }),
        okButtonText: text('BUTTONS.DELETE'),
        okButtonClass: 'tavrik-button--danger',
      })
      if (!(await isConfirmed(question))) return
      await store.dispatch(store.listView({ listId, uuid: view.uuid }).deprecate({}))
      void $dialog.finish(null)
    }

    // ---- The filter with which the view opens
    const findAttached = () => {
      const attached = readFilterOfView(view.settings$.getValue())
      const saved = attached.type === 'saved' ? attached.filterId : undefined
      return { ...attached, filter: collection.getSavedFilters()?.find(({ id }) => id !== undefined && id === saved) }
    }
    const attach = (filter: ListFilter | null) => () => {
      const open = collection.getView() === view ? collection.getFilter() : null
      const wasShown = open !== null && isFilterOfView(view.settings, open)
      setFilterOfView(view, filter)
      if (open && (filter || wasShown))
        collection.setFilter(filter ?? scope.service('FilterDialogService').createDefaultFilter())
    }
    /** One that was deleted, or that the user may not see, stays until another is chosen. */
    const nameOfFilter = () => {
      const { type, filter } = findAttached()
      if (type === 'saved') return filter?.name ?? text('VIEWS.FILTER_NOT_FOUND')
      return text(type === 'terms' ? 'VIEWS.OWN_FILTER' : 'VIEWS.NO_FILTER')
    }
    const filterItems = (): MenuItems => [
      { title: text('VIEWS.NO_FILTER'), isSelected: findAttached().type === 'none', onPress: attach(null) },
      findAttached().type === 'terms' && { title: text('VIEWS.OWN_FILTER'), isSelected: true, onPress: () => {} },
      ...(collection.getSavedFilters() ?? [])
        .filter(filter => filter.listId === listId)
        .map(filter => ({ title: filter.name, isSelected: filter === findAttached().filter, onPress: attach(filter) })),
    ]

    return () => {
      const isLast = views$.getValue().length <= 1
      return (
        <>
          {/* What readers choose is theirs until they leave. */}
          <DialogHeader title={text('VIEWS.SETTINGS')} submit={text(canChange() ? 'BUTTONS.SAVE' : 'BUTTONS.OK')} />
          <DialogForm of={form}>
            {canChange() && <NameField value$={name$} autofocus={{ onDesktop: false, selectText: true }} />}
            <ListSection>
              {isOwn && <CheckboxRow title={text('VIEWS.IS_PUBLIC')} value$={isPublic$} />}
              {offersFilter && (
                <MenuToggle items={filterItems} heading={text('VIEWS.FILTER')}>
                  <ListRow
                    tag="button"
                    opens="dropdown"
                    icon="filter"
                    title={text('VIEWS.FILTER')}
                    right={nameOfFilter()}
                  />
                </MenuToggle>
              )}
            </ListSection>
            <Loaded of={ofType}>{Settings => <Settings view={view} list={list} />}</Loaded>
            <ListSection>
              {canCopy() && <ListRow icon="copy" kind="action" title={text('VIEWS.COPY')} onPress={copy} />}
              {canChange() && (
                <ListRow
                  icon="trash"
                  kind="destructive"
                  title={text('VIEWS.DELETE.ACTION')}
                  subTitle={isLast ? text('VIEWS.DELETE.LAST') : undefined}
                  isDisabled={isLast}
                  onPress={remove}
                />
              )}
            </ListSection>
          </DialogForm>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ViewSettingsDialog: typeof ViewSettingsDialog
  }
}
