import { component, findService, type Gaps, joinNames, text } from '#client/core'
import { Button } from '../button/button'
import { Icon } from '../icons/icon'

/** A line that names the lists that a result lacks, so that nobody takes a part for the whole. */
export const MissingLists = component<{ of: Gaps }>('tavrikUiMissingLists', ({ of$ }, scope) => {
  const listsById$ = findService(scope, 'WorkspacesAndListsLiveCache')?.listsById$
  return () => {
    const { missing, retry } = of$.getValue()
    const names = missing.flatMap(({ listId = Number.NaN }) => listsById$?.getValue()[listId]?.name ?? [])
    return (
      names.length > 0 && (
        <p class="ui-missing ui-meta" role="status">
          <Icon name="alert-triangle" />
          <span class="ui-truncate" dir="auto" title={joinNames(names)}>
            {text('UI.LOADED.MISSING_LISTS', { count: names.length, names: joinNames(names) })}
          </span>
          <Button kind="quiet" size="s" onPress={retry}>
            {text('UI.LOADED.TRY_AGAIN')}
          </Button>
        </p>
      )
    )
  }
})
