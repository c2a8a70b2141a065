import { carryOut, getIconClassNamesForViewType, type Observable, peek, text } from '#client/core'
import type { SavedViews } from '#client/lists'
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
import type { SavedView } from '#contract/views'

interface SwitchViewInput {
  saved: SavedViews
  /** Those that it shows. */
  views$: Observable<readonly SavedView[]>
  /** The view behind which the first of these stands. */
  anchorUuid?: string
}

/** The saved views that have no tab: to open one, to put them in order, and to make another. */
export const SwitchViewDialog = defineDialog<SwitchViewInput, null>(
  'SwitchViewDialog',
  { size: 'small', isForm: false },
  (props, scope, $dialog) => {
    const saved = peek(props.saved$)
    const urls = scope.service('TavrikUrlService')
    const { isGuest } = scope.service('AuthenticationService')
    /** As they are now: one may have been renamed, moved or deleted here. */
    const shown$ = scope.ComputedObservableValue(() => {
      const given = new Set(props.views$.getValue().map(({ uuid }) => uuid))
      return saved.views$.getValue().filter(({ uuid }) => given.has(uuid))
    })

    function open(view: SavedView): void {
      void urls.goToState(saved.placeOf(view))
      void $dialog.finish(null)
    }
    const inHere = { containerKey: $dialog.containerKey }
    const openSettings = (view: SavedView) => carryOut(saved.makeSettingsDialog(view, inHere).open())
    const create = async () => {
      if (await saved.create(inHere)) void $dialog.finish(null)
    }
    const renderViews = (views: readonly SavedView[], header: string) =>
      views.length > 0 && (
        <ListSection header={header}>
          <Sortable
            items={views}
            axis="y"
            isDisabled={!saved.canReorder()}
            onDrop={({ item, before }) =>
              saved.reorder({
                toSortUuid: item.uuid,
                beforeAnchorUuid: before?.uuid ?? peek(props.anchorUuid$) ?? null,
              })
            }
          >
            {view => (
              <ListRow
                title={view.name}
                icon={iconOf(getIconClassNamesForViewType(view.type as never))}
                isSelected={saved.openUuid$.getValue() === view.uuid}
                onPress={() => open(view)}
                actions={
                  !isGuest() && (
                    <>
                      {saved.canSetUp(view) && (
                        <Button
                          kind="quiet"
                          size="s"
                          icon="settings"
                          label={text('VIEWS.SETTINGS_OF', { name: view.name })}
                          onPress={() => openSettings(view)}
                        />
                      )}
                      {saved.canReorder() && <DragHandle name={view.name} />}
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
            {saved.canCreate() && (
              <ListSection>
                <ListRow icon="plus" kind="action" title={text('VIEWS.NEW')} onPress={() => create()} />
              </ListSection>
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
