import { component, ObservableValue, peek, text } from '#client/core'
import { Button, Notice } from '#client/ui'
import type { List } from '#contract/lists'
import type { ListView } from '#contract/views'

/** Whoever shares a list means the view that they look at. While that is their own, others get another one. */
export const OwnViewNotice = component<{ list: List }>('tavrikOwnViewNotice', ({ list$ }, scope) => {
  const listId = peek(list$).id
  const store = scope.service('TavrikStore')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const open = scope.service('CollectionService').getView()
  const view$ = ObservableValue<ListView | undefined>(undefined)
  scope.own(store.listViews({ listId }).stream(views => view$.setValue(views.find(({ uuid }) => uuid === open?.uuid))))
  return () => {
    const view = view$.getValue()
    if (!view || view.isPublic || !hasPermissionsInResource({ listId, permissions: ['updateListViews'] })) return null
    const show = () => store.dispatch(store.listView({ listId, uuid: view.uuid }).update({ isPublic: true }))
    return (
      <Notice
        icon="lock"
        action={
          <Button size="s" onPress={show}>
            {text('SHARING.SHOW_VIEW_TO_ALL')}
          </Button>
        }
      >
        {text('SHARING.OWN_VIEW', { view: view.name })}
      </Notice>
    )
  }
})
