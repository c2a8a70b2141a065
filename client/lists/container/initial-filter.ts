/** With which filter a view opens: its own, the one that somebody hands over, or the one that people see already. */
import { isEqual } from 'es-toolkit'
import { carryOut, type Injector, isTypingIn, peek, type Scope, ServicesContext, text } from '#client/core'
import {
  anyElement,
  DefaultListFilter,
  type FilterJSON,
  getSearchText,
  ListFilter,
  type ListFilterTerm,
  searchInFilter,
} from '#client/filters'
import type { List, ListElement } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { type FilterTree, isFilterEmpty } from '#shared/filters/filter-tree'
import { isFilterOfView, readFilterOfView } from '../filters/filter-of-view'
import type { OpenListView } from '../open-view'
import type { ListViewContext } from '../views/define-list-view'
import { findKeptFilter, forgetFilter, keepFilter } from './kept-filter'

/** In milliseconds. */
const decidingTime = 10_000

/** Whether people see what the view brought with it, and no filter of their own. */
const isAttachedTo = (view: Pick<OpenListView, 'settings'> | null, filter: ListFilter): boolean =>
  readFilterOfView(view?.settings).type !== 'none' && isFilterOfView(view?.settings, filter)

const injectorOf = (scope: Scope) => scope.find(ServicesContext) as Injector

/** Whoever may not read the saved filters of a list has its views without them. Other failures are for the screen. */
async function loadSavedFilters(injector: Injector, listId: number) {
  try {
    return await injector.get('TavrikStore').listFilters({ listId }).load()
  } catch (error) {
    if (['FORBIDDEN', 'UNAUTHENTICATED'].includes(TavrikError.from(error).key)) return []
    throw error
  }
}

interface ListInView {
  list: List
  listElements: readonly ListElement[]
  view: OpenListView
}

/** Absent where the view brings none, or a saved one that nobody has any more. */
async function loadFilterOfView(
  injector: Injector,
  { list, listElements, view }: ListInView,
): Promise<ListFilter | undefined> {
  const listId = list.id
  const attached = readFilterOfView(view.settings)
  if (attached.type === 'none') return undefined
  if (attached.type === 'terms')
    return ListFilter.deserializeFromJSON({ listId, filterTree: attached.filterTree }, listElements)
  const open = injector.get('CollectionService').getFilterFor({ listId })
  if (open?.id === attached.filterId) return open
  const saved = await loadSavedFilters(injector, listId)
  const stored = saved.find(({ id }) => id === attached.filterId)
  return stored && ListFilter.deserializeFromJSON(stored, listElements)
}

const makeUsual = (injector: Injector, list: List): ListFilter =>
  DefaultListFilter({ currentUser: peek(injector.get('AuthenticationService').currentUser$), list })

/**
 * What people take along into the next view. What came with the view before stays there, also where somebody has searched
 * in it: they go on searching, among all entries.
 */
async function findOwnFilter(
  injector: Injector,
  { list, listElements }: Omit<ListInView, 'view'>,
): Promise<ListFilter | undefined> {
  const collection = injector.get('CollectionService')
  const [open, view] = [collection.getFilterFor({ listId: list.id }), collection.getView()]
  if (!open || !view) return open ?? undefined
  if (isAttachedTo(view, open)) return undefined
  const search = getSearchText(open)
  const brought = search ? await loadFilterOfView(injector, { list, listElements, view }) : undefined
  const isSearchInside =
    brought && isEqual(searchInFilter(brought, search, listElements).buildFilterCriteria(), open.buildFilterCriteria())
  return isSearchInside ? searchInFilter(makeUsual(injector, list), search, listElements) : open
}

export async function findInitialFilter(scope: Scope, { list, listElements, view }: ListInView): Promise<ListFilter> {
  const injector = injectorOf(scope)
  const listId = list.id
  const attached = readFilterOfView(view.settings)
  const usual = async () => (await findOwnFilter(injector, { list, listElements })) ?? makeUsual(injector, list)

  // After a reload the screen shows what it showed before.
  const open = injector.get('CollectionService').getFilterFor({ listId })
  const kept = open ? null : findKeptFilter(injector, { list, listElements, viewUuid: view.uuid })
  if (kept) return kept
  if (attached.type !== 'none')
    return (await loadFilterOfView(injector, { list, listElements, view })) ?? (await usual())
  const handedOver = peek(injector.get('TavrikUrlService').state$).params.filter as FilterTree | null | undefined
  return handedOver && !isFilterEmpty(handedOver)
    ? ListFilter.deserializeFromJSON({ listId, filterTree: handedOver }, listElements)
    : usual()
}

/**
 * What somebody else makes of the filter of the open view holds at once, as their sorting and grouping do. Whoever
 * searches or filters by something of their own keeps that.
 */
export function followFilterOfView(
  scope: Scope,
  { list$, listElements$, view }: Pick<ListViewContext, 'list$' | 'listElements$' | 'view'>,
): void {
  const injector = injectorOf(scope)
  const collection = injector.get('CollectionService')
  /** With the filter that was followed last. */
  let { settings } = view
  const isAlike = (one: OpenListView['settings'], other: OpenListView['settings']) =>
    isEqual(readFilterOfView(one), readFilterOfView(other))
  async function follow(): Promise<void> {
    if (view.settings === settings) return
    const before = settings
    const now = view.settings
    settings = now
    const list = peek(list$)
    const shown = collection.getFilterFor({ listId: list.id })
    const isUntouched = () =>
      shown !== null && collection.getFilterFor({ listId: list.id }) === shown && isFilterOfView(before, shown)
    if (isAlike(before, now) || !isUntouched()) return
    const next = await loadFilterOfView(injector, { list, listElements: peek(listElements$), view })
    if (scope.isEnded || !isAlike(view.settings, now) || !isUntouched()) return
    collection.setFilter(next ?? makeUsual(injector, list))
  }
  // It may leave out the very entry in which the user types.
  const followUnlessTyping = () => {
    if (!isTypingIn(document.activeElement)) carryOut(follow())
  }
  scope.own(
    view.onChange(() => {
      // What the user makes of it here is not stored yet, and leaves the entries that they see.
      if (isAlike(view.settings, view.lastSavedValues.settings)) followUnlessTyping()
      else settings = view.settings
    }),
  )
  scope.listen(document, 'focusout', () => scope.after(0, followUnlessTyping))
}

/**
 * A field may be archived, or hidden from the user, while they filter by it: its condition would leave out every entry.
 * It goes, as it does when the page is loaded anew, and comes back with the field.
 */
export function followFieldsOfFilter(
  scope: Scope,
  { list$, listElements$ }: Pick<ListViewContext, 'list$' | 'listElements$'>,
): void {
  const collection = injectorOf(scope).get('CollectionService')
  let cut: { whole: FilterJSON; left: FilterTree } | undefined
  function follow(elements: readonly ListElement[]): void {
    const shown = collection.getFilterFor({ listId: peek(list$).id })
    if (!shown || !elements.length) return
    const isGone = ({ element }: ListFilterTerm) =>
      element.id !== anyElement.id && !elements.some(({ id }) => id === element.id)
    if (!cut && !shown.findTerms().some(isGone)) return
    const isLeft = cut && isEqual(shown.buildFilterCriteria(), cut.left)
    const whole = cut && isLeft ? cut.whole : shown.serializeToJSON()
    const next = ListFilter.deserializeFromJSON(whole, elements)
    const left = next.buildFilterCriteria()
    cut = isEqual(next.serializeToJSON(), whole) ? undefined : { whole, left }
    if (!isEqual(shown.buildFilterCriteria(), left)) collection.setFilter(next)
  }
  scope.own(listElements$.onChange(follow))
}

/** A view that brings another filter takes the place of what people had filtered by, so they can have that back. */
export function showInitialFilter(scope: Scope, next: ListFilter, formerView: OpenListView | null): void {
  const collection = scope.service('CollectionService')
  const before = collection.getFilterFor({ listId: next.listId })
  collection.setFilter(next)
  if (!before || before === next || isAttachedTo(formerView, before)) return
  const criteria = before.buildFilterCriteria()
  if (isFilterEmpty(criteria) || isEqual(criteria, next.buildFilterCriteria())) return
  scope.service('ToastService').create({
    type: 'success',
    title: text('ACTIVATED_DEFAULT_FILTER'),
    message: text('ACTIVATED_DEFAULT_FILTER_DESCRIPTION'),
    showOkayButton: true,
    showCustomButton: true,
    customButtonText: text('RICH_TEXT_EDITOR.BUTTON_BAR.UNDO'),
    onCustomButtonClicked: () => collection.setFilter(before),
    timeout: decidingTime,
  })
}

/** Remembers what the user filters by in the open view, until it is what the view brings itself. */
export function keepFilterOfView(scope: Scope, view: OpenListView): void {
  const injector = injectorOf(scope)
  const collection = injector.get('CollectionService')
  function keep(filter: ListFilter | null): void {
    const isOwn = filter && !isFilterEmpty(filter.buildFilterCriteria()) && !isAttachedTo(view, filter)
    if (isOwn) keepFilter(injector, view.uuid, filter)
    else forgetFilter(injector.get('SessionStorageService'))
  }
  keep(collection.getFilter())
  scope.own(collection.onSelectedFilterChanged(keep))
}
