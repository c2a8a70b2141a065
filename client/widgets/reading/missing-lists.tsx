import '../framework/widget.css'
import { component, text } from '#client/core'
import { Icon } from '#client/ui'

/** Figures without some of their lists say so: nobody takes them for the whole. */
export const MissingLists = component<{ ids: readonly number[] }>('tavrikWidgetMissingLists', ({ ids$ }, scope) => {
  const { listsById$ } = scope.service('WorkspacesAndListsLiveCache')
  return () => {
    const names = ids$.getValue().flatMap(id => listsById$.getValue()[id]?.name ?? [])
    return (
      names.length > 0 && (
        <p class="tavrik-widget__missing ui-meta" role="status" title={names.join(', ')}>
          <Icon name="alert-triangle" />
          <span class="ui-truncate" dir="auto">
            {text('WIDGETS.MISSING_LISTS', { count: names.length, names: names.join(', ') })}
          </span>
        </p>
      )
    )
  }
})
