import { component, ignoreCancel, peek, text, writeWithName } from '#client/core'
import {
  Button,
  DialogToggle,
  DragHandle,
  ListRow,
  ListSection,
  type MenuItems,
  MenuToggle,
  Sortable,
} from '#client/ui'
import type { ListView } from '#contract/views'
import { viewTypes } from '#shared/views/view-types'
import type { WidgetSettingsProps } from '../framework/widgets'
import { readActions, type WidgetAction } from './action'

/** The buttons of the widget, in the order in which they stand there. */
export const ActionsWidgetSettings = component<WidgetSettingsProps>(
  'tavrikActionsWidgetSettings',
  ({ settings$, change }, scope) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const { listsById$ } = scope.service('WorkspacesAndListsLiveCache')
    const { loadAllListViews } = scope.service('TavrikStore').currentUser()
    const formViews$ = scope.AsyncComputedObservableValue(
      [],
      () => loadAllListViews({ viewType: viewTypes.FORM }) as Promise<readonly ListView[]>,
      [],
    )
    const save = (actions: readonly WidgetAction[]) => change({ actions })
    const actions = () => readActions(peek(settings$))

    function describe({ type, title, url, listId, formViewUuid }: WidgetAction): string {
      if (type === 'link') return writeWithName(title, url)
      const list = listsById$.getValue()[listId ?? -1]
      const view = formViews$.getValue().find(({ uuid }) => uuid === formViewUuid)
      return list && view ? writeWithName(title, `${list.name} > ${view.name}`) : ''
    }
    const editing = (action: WidgetAction | undefined, type: WidgetAction['type']) => () =>
      dialogs.createDialog('TavrikActionsWidgetActionDialog', { action, type, formViews$ })
    function take(action: WidgetAction | undefined, edited: WidgetAction | null): void {
      const others = actions()
      if (edited === null) save(others.filter(({ uuid }) => uuid !== action?.uuid))
      else if (action) save(others.map(each => (each.uuid === edited.uuid ? edited : each)))
      else save([...others, edited])
    }
    const newItems = (): MenuItems =>
      (['form', 'link'] as const).map(type => ({
        title: text(type === 'form' ? 'FORM' : 'ELEMENTCATEGORIES.LINK'),
        icon: type === 'form' ? ('forms' as const) : ('link' as const),
        hasMore: true,
        onPress: () =>
          void editing(undefined, type)()
            .open()
            .then(edited => take(undefined, edited))
            .catch(ignoreCancel),
      }))

    return () => (
      <>
        <ListSection header={text('LIST_SETTINGS_DIALOG.SECTIONS.ACTIONS')}>
          <Sortable items={readActions(settings$.getValue())} axis="y" onDrop={({ target }) => save(target)}>
            {action => (
              <ListRow
                left={<DragHandle name={action.buttonText} />}
                title={action.buttonText}
                subTitle={describe(action)}
                right={
                  <DialogToggle opens={editing(action, action.type)} onResult={edited => take(action, edited)}>
                    <Button
                      kind="quiet"
                      icon="pencil"
                      label={text('WIDGETS.ACTIONS.EDIT', { name: action.buttonText })}
                    />
                  </DialogToggle>
                }
              />
            )}
          </Sortable>
          <MenuToggle items={newItems} heading={text('ADD_ACTION')}>
            <ListRow tag="button" kind="action" icon="plus" title={text('ADD_ACTION')} />
          </MenuToggle>
        </ListSection>
      </>
    )
  },
)
