/** The pages of a list, how they are grouped, and which one is open. Renders nothing. */
import { uniqBy } from 'es-toolkit'
import { allIdOf, carryOut, peek, type Scope, type Stop, tavrikIsOnMobilePhone, text } from '#client/core'
import { type ListViewContext, reportVisibleEntries } from '#client/lists'
import { holdTypingFor } from '#client/ui'
import { openMarkedEntries } from '#client/viewModi/framework'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { subentryKeysOf, subentryPathToDepth } from '#shared/entries/subentry-paths'
import { createUUID } from '#shared/utils/random'
import { groupListEntriesByElement, isGroupShown } from './group-pages'
import { findGroupByElement, findPageTextElement, isSubentries, type WikiSettings } from './wiki-settings'

export type WikiController = ReturnType<typeof makeWikiController>

export function makeWikiController(scope: Scope, context: ListViewContext) {
  const { list$, listElements$, filterTree$, view, rights, commands } = context
  const settings$ = scope.ComputedObservableValue(() => view.settings$.getValue() as WikiSettings)
  const collection = scope.service('CollectionService')
  const urls = scope.service('TavrikUrlService')
  const store = scope.service('TavrikStore')
  const listId = peek(list$).id

  // ---- Fields
  const groupByElement$ = scope.DistinctObservableValue(
    [listElements$, settings$],
    (elements, settings) => findGroupByElement(elements, settings) as ListElement,
  )
  const textElement$ = scope.DistinctObservableValue(
    [listElements$, settings$],
    (elements, settings) => findPageTextElement(elements, settings) as ListElement,
  )

  // ---- Pages. A filter leaves the groups whole, so that a page is found below the one above it.
  const { all, isMatch$ } = openMarkedEntries(scope, context)
  const nameOf = ({ displayString, id }: ListEntry) =>
    collection.getDisplayStringContainer(displayString, id, { list: peek(list$) }).displayString
  const groups$ = scope.ComputedObservableValue(
    [all.entries$, groupByElement$, isMatch$, filterTree$],
    (listEntries, listElement, isMatch, filter) =>
      groupListEntriesByElement({
        listEntries,
        listElement,
        isMatch: filter ? isMatch : undefined,
        nameOf,
        words: {
          unassigned: text('WIKI_VIEW.UNASSIGNED'),
          noValue: text('WIKI_VIEW.NO_VALUE', { element: listElement.name }),
        },
      }).filter(isGroupShown),
  )

  const visible$ = scope.ComputedObservableValue([groups$], groups =>
    uniqBy(
      groups.flatMap(({ listEntry, children }) => [...(listEntry ? [listEntry] : []), ...children]),
      ({ uuid }) => uuid,
    ),
  )
  reportVisibleEntries(scope, context, all, visible$)

  // ---- Where a page lies in a tree
  const treeKeys$ = scope.ComputedObservableValue([groupByElement$], element =>
    isSubentries(element) ? subentryKeysOf(element) : undefined,
  )
  const depthOf = (entry: ListEntry): number => {
    const keys = treeKeys$.getValue()
    return keys ? subentryPathToDepth(entry[keys.path]) : 0
  }
  /** The pages above it, the topmost first. */
  const findAbove = (entry: ListEntry): ListEntry[] => {
    const keys = treeKeys$.getValue()
    const above = (keys && entry[keys.parents]) || []
    if (!above.length) return []
    const entries = all.entries$.getValue()
    return above.flatMap(uuid => entries.find(each => each.uuid === uuid) ?? [])
  }

  // ---- The open page
  const currentId$ = scope.DistinctObservableValue(() => {
    const { name, params } = urls.state$.getValue()
    return name === urls.getEntryStateName() ? ((params.entryAllId as string | undefined) ?? null) : null
  })
  const current$ = scope.ComputedObservableValue([currentId$, all.entries$], (allId, entries) =>
    allId === null ? null : entries.find(({ shortId, uuid }) => shortId === allId || uuid === allId),
  )
  const openPage = (entry: ListEntry) =>
    void urls.goToEntryState({ entryAllId: allIdOf(entry), entryName: entry.displayString ?? undefined })
  const goToHome = () => void urls.goToViewState()

  let mayLeaveText = async () => true
  /** Asks about a text that is not saved. The page that is open says how. */
  function onLeaveText(ask: () => Promise<boolean>): Stop {
    mayLeaveText = ask
    return () => {
      if (mayLeaveText === ask) mayLeaveText = async () => true
    }
  }

  async function createPage(): Promise<void> {
    if (!(await mayLeaveText())) return
    const list = peek(list$)
    const title = await scope
      .service('TavrikConfirmService')
      .prompt({ title: text('WIKI_VIEW.NEW_PAGE'), inputPlaceholder: text('WIKI_VIEW.ENTRY_VIEW.TITLE_PLACEHOLDER') })
      .catch(() => '')
    if (!title.trim()) return
    const uuid = createUUID()
    // Whoever has named a page writes on it next.
    const typing = tavrikIsOnMobilePhone ? undefined : holdTypingFor(uuid)
    const place = { entryAllId: uuid, entryName: title }
    urls.onceLeft(urls.getEntryState(place), () => typing?.drop())
    const values = collection.getListEntryUpdateOrCreateParams({ text: title, list, listElements: peek(listElements$) })
    try {
      await store.dispatch(store.entry({ listId, uuid }).create(values))
    } catch (error) {
      typing?.drop()
      throw error
    }
    // A question about the page that is left may come first: what was typed for this one waits behind it.
    await urls.goToEntryState(place)
  }
  commands.onCreateEntry(() => carryOut(createPage()))

  return {
    list$,
    listElements$,
    settings$,
    view,
    rights,
    all,
    groups$,
    groupByElement$,
    textElement$,
    currentId$,
    current$,
    nameOf,
    depthOf,
    findAbove,
    openPage,
    goToHome,
    onLeaveText,
  }
}
