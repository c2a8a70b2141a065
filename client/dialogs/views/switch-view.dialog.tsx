import { allIdOf, getIconClassNamesForViewType, type Observable, ObservableValue, peek, text } from '#client/core'
import {
  Button,
  DialogContent,
  DialogHeader,
  DragHandle,
  defineDialog,
  iconOf,
  ListRow,
  ListSection,
  Sortable,
} from '#client/ui'
import type { List } from '#contract/lists'
import type { ListView } from '#contract/views'

interface SwitchViewInput {
  list$: Observable<List>
  /** Without them it shows all views of the list. */
  views$?: Observable<readonly ListView[]>
  /** The view behind which the first of these stands. */
  anchorUuid?: string
}

/** The views of a list: to open one, to put them in order, and to make another. */
export const SwitchViewDialog = defineDialog<SwitchViewInput, null>(
  'SwitchViewDialog',
  { size: 'small', isForm: false },
  (props, scope, $dialog) => {
    const list = peek(props.list$)
    const listId = list.id as number
    const store = scope.service('TavrikStore')
    const urls = scope.service('TavrikUrlService')
    const collection = scope.service('CollectionService')
    const dialogs = scope.service('TavrikUiDialogService')
    const ViewModel = scope.service('ViewModel')
    const { isGuest } = scope.service('AuthenticationService')
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const may = (permission: 'createListViews' | 'reorderListViews') =>
      !isGuest() && hasPermissionsInResource({ listId, permissions: [permission] })
    const all$ = ObservableValue<readonly ListView[]>([])
    scope.own(store.listViews({ listId }).stream(views => all$.setValue(views)))
    const given = peek(props.views$) && props.views$
    const shown$ = scope.ComputedObservableValue(() => (given ?? all$).getValue() ?? [])

    function open(view: ListView): void {
      void urls.goToViewState({ viewShortId: allIdOf(view) })
      void $dialog.finish(null)
    }
    /** The open one is shown as it is being changed. */
    function openSettings(view: ListView): void {
      const open = collection.getView()
      const given = { list, view: open?.uuid === view.uuid ? open : new ViewModel(view) }
      void Promise.allSettled([dialogs.show('ViewSettingsDialog', given, { containerKey: $dialog.containerKey })])
    }
    const create = async () => {
      await dialogs.show('CreateListViewDialog', { list }, { containerKey: $dialog.containerKey } as never)
      void $dialog.finish(null)
    }
    const renderViews = (views: readonly ListView[], header: string) =>
      views.length > 0 && (
        <ListSection header={header}>
          <Sortable
            items={views}
            axis="y"
            isDisabled={!may('reorderListViews')}
            onDrop={({ item, before }) =>
              store.dispatch(
                store.listViews({ listId }).reorder({
                  toSortUuid: item.uuid,
                  beforeAnchorUuid: before?.uuid ?? peek(props.anchorUuid$) ?? null,
                }),
              )
            }
          >
            {view => (
              <ListRow
                title={view.name}
                icon={iconOf(getIconClassNamesForViewType(view.type))}
                isSelected={collection.getView()?.uuid === view.uuid}
                onPress={() => open(view)}
                actions={
                  !isGuest() && (
                    <>
                      <Button
                        kind="quiet"
                        size="s"
                        icon="settings"
                        label={text('VIEWS.SETTINGS_OF', { name: view.name })}
                        onPress={() => openSettings(view)}
                      />
                      {may('reorderListViews') && <DragHandle name={view.name} />}
                    </>
                  )
                }
              />
            )}
          </Sortable>
        </ListSection>
      )
    return () => {
      const views = shown$.getValue()
      return (
        <>
          <DialogHeader title={text('LIST.VIEWS')} />
          <DialogContent>
            {renderViews(
              views.filter(({ isPublic }) => !isPublic),
              text('VIEWS.PRIVATE'),
            )}
            {renderViews(
              views.filter(({ isPublic }) => isPublic),
              text('VIEWS.PUBLIC'),
            )}
            {!given && may('createListViews') && (
              <Button icon="plus" onPress={() => void create().catch(() => {})}>
                {text('VIEWS.NEW')}
              </Button>
            )}
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    SwitchViewDialog: typeof SwitchViewDialog
  }
}
