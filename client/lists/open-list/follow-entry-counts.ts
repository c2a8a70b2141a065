/**
 * How many entries the list has and how many pass the filter, for views that load pages of them. Asks once, and counts on
 * from what the store tells.
 * Always true: an entry that is told twice counts once.
 */
import { carryOut, peek, type Scope } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { ListViewContext } from '../views/define-list-view'

export function followEntryCounts(
  scope: Scope,
  { list$, listElements$, filterTree$, commands }: ListViewContext,
): void {
  const collection = scope.service('CollectionService')
  const users = scope.service('AuthenticationService')
  const entries = scope.service('TavrikStore').entries({ listId: peek(list$).id })
  let latest = 0
  /** What has become of entries since the last answer. */
  let added = new Set<string>()
  let removed = new Set<string>()

  async function count(): Promise<void> {
    const question = ++latest
    const counts = await entries.count({ filter: peek(filterTree$) })
    if (question !== latest || scope.isEnded) return
    added = new Set()
    removed = new Set()
    commands.setCounts(counts)
  }
  function take(given: readonly ListEntry[], into: Set<string>, outOf: Set<string>, step: 1 | -1): void {
    const news = given.filter(({ uuid }) => !into.has(uuid))
    if (!news.length) return
    for (const { uuid } of news) {
      into.add(uuid)
      outOf.delete(uuid)
    }
    const matching = entries.applyFilterSync({
      listEntries: news,
      filter: peek(filterTree$),
      listElements: peek(listElements$),
      currentUser: peek(users.currentUser$),
    })
    commands.setCounts({
      total: collection.countEntries() + step * news.length,
      filteredTotal: collection.countFilteredEntries() + step * matching.length,
    })
  }
  const recount = () => carryOut(count())
  scope.own(filterTree$.stream(recount))
  scope.own(commands.onReloadNeeded(recount))
  scope.own(
    entries.subscribe(changes => {
      take(changes.added ?? [], added, removed, 1)
      take(changes.removed ?? [], removed, added, -1)
    }),
  )
}
