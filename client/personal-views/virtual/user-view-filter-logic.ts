/**
 * The filter of a view over many lists, while it is open. Changes show after a short rest, and are saved with the view.
 * Always true: what the user chose last is saved, also when they leave at once.
 */
import { isEqual } from 'es-toolkit'
import {
  debounceValueForReloadingViewsAfterFilterChanged,
  type Observable,
  ObservableValue,
  peek,
  type Scope,
  type Services,
} from '#client/core'
import type { FilterTree } from '#contract/entries'
import { isFilterEmpty } from '#shared/filters/filter-tree'

type ViewModel = InstanceType<Services['ViewModel']>

export interface UserViewFilter {
  virtualFilterTree$: ObservableValue<FilterTree | null>
  debouncedVirtualFilterTree$: Observable<FilterTree | null>
  filterIsEmpty$: Observable<boolean>
  clearFilter(): void
}

/** `initialFilterTree`: with which the view opens instead of its own. It is saved with the first change. */
export function UserViewFilterLogic(
  scope: Scope,
  { userView, initialFilterTree }: { userView: ViewModel; initialFilterTree?: FilterTree | null },
): UserViewFilter {
  const readStored = () => (userView.getSettings().filterTree ?? {}) as FilterTree
  const initial = initialFilterTree && !isFilterEmpty(initialFilterTree) ? initialFilterTree : readStored()
  const virtualFilterTree$ = ObservableValue<FilterTree | null>(initial)
  const debounced$ = ObservableValue<FilterTree | null>(initial)
  let stored = readStored()
  let stopWaiting: (() => void) | undefined

  function apply(): void {
    stopWaiting?.()
    stopWaiting = undefined
    const tree = peek(virtualFilterTree$)
    debounced$.setValue(tree)
    stored = tree ?? {}
    userView.extendSettings({ filterTree: stored })
    void userView.save()
  }
  /** It comes from the stored view. */
  let isFollowing = false
  scope.own(
    virtualFilterTree$.onChange(() => {
      if (isFollowing) return
      stopWaiting?.()
      const timer = setTimeout(apply, debounceValueForReloadingViewsAfterFilterChanged)
      stopWaiting = () => clearTimeout(timer)
    }),
  )
  scope.own(() => stopWaiting && apply())
  scope.own(
    userView.onChange(() => {
      const tree = readStored()
      if (stopWaiting || isEqual(tree, stored)) return
      stored = tree
      isFollowing = true
      virtualFilterTree$.setValue(tree)
      isFollowing = false
      debounced$.setValue(tree)
    }),
  )

  return {
    virtualFilterTree$,
    debouncedVirtualFilterTree$: debounced$.readOnly(),
    filterIsEmpty$: scope.ComputedObservableValue(() => isFilterEmpty(virtualFilterTree$.getValue())),
    clearFilter: () => virtualFilterTree$.setValue({}),
  }
}
