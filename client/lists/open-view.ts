/** Which saved view a list is shown in: the one that the address names, else the one that this person used last. */
import { allIdOf, peek, type Scope, type Services, text } from '#client/core'
import { type Load, load } from '#client/ui'
import { hasAllId, type List, type ListElement } from '#contract/lists'
import { isHiddenAtFirst } from '#shared/views/hidden-fields'
import { viewTypes } from '#shared/views/view-types'

/** Changes show at once; `save` keeps them. */
export type OpenListView = InstanceType<Services['ViewModel']>
export type ViewSettings = OpenListView['settings']
export type ElementConfig = ReturnType<OpenListView['getElementConfig']>

/** For drawings: unlike the view's own member it writes nothing. */
export const elementConfigOf = (
  settings: ViewSettings,
  element: Pick<ListElement, 'uuid' | 'elementcategory'>,
): ElementConfig => ({
  isHidden: isHiddenAtFirst(viewTypes.TABLE, element),
  ...(settings[element.uuid] as ElementConfig | undefined),
})

/** `prepare`: what has to be known besides before the view opens. */
export function openView<Prepared>(
  scope: Scope,
  list: List,
  prepare: (view: OpenListView) => Promise<Prepared>,
): Load<Prepared> {
  const store = scope.service('TavrikStore')
  const ViewModel = scope.service('ViewModel')
  const appConfig = scope.service('appConfig')
  const { state$ } = scope.service('TavrikUrlService')
  const { globals } = scope.service('TavrikRouter')
  /** What was on the screen while the address named no view. Back leads there, though another one was used since. */
  let unnamed: string | undefined
  const named$ = scope.DistinctObservableValue(() => (state$.getValue()?.params.v ?? undefined) as string | undefined)
  /** The address already names a view of the next list while this one is still on the screen. */
  function isAddressed(): boolean {
    const listShortId = peek(state$)?.params.listShortId as string | undefined
    return listShortId === undefined || hasAllId(list, listShortId)
  }
  /** Else people take what they see for what somebody sent them. */
  function tellHidden(): void {
    if (!isAddressed() || !peek(store.isOnline$)) return
    scope.service('ToastService').create({
      type: 'warning',
      title: text('LIST.HIDDEN_VIEW'),
      message: text('LIST.HIDDEN_VIEW_REASON'),
      uniqueKey: 'tavrik-hidden-view',
      timeout: 10_000,
    })
  }
  return load(scope, [named$], async named => {
    const isByAddress = globals.successfulTransitions.peekTail()?.originalTransition().options().source === 'url'
    const similarViewAllId = named ?? (isByAddress ? unnamed : undefined)
    const wish = appConfig.getInContext('loadPreferredListViewParams', { list, similarViewAllId })
    const view = await store.listViews({ listId: list.id }).loadPreferred(wish ?? { similarViewAllId })
    if (named === undefined) unnamed = allIdOf(view)
    else if (wish?.similarViewAllId === named && !hasAllId(view, named)) tellHidden()
    return prepare(new ViewModel(view))
  })
}
