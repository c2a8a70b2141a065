/** Answers about the entries of many lists. Lists that the person may not read are left out of each. */

import type { ListSource } from '#contract/global-entries'
import { type AppType, apps } from '#shared/apps/apps'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { TavrikError } from '#shared/errors/errors'
import { combineFilterTrees, type FilterTerm } from '#shared/filters/filter-tree'
import { searchLists } from '#shared/queries/global-search'
import { openSources } from '#shared/queries/sources'
import { nextRound } from '../core/pieces'
import { columnOfAllId } from '../core/table'
import { readWorkspacesWithLists } from '../lists/workspaces'
import { asMember, type ReadContext } from '../rights/rights'
import { readTagAssignments } from '../tags/tags'
import { readCalendar, readCalendarTotals } from './calendars'
import type { ReadHandlers } from './question'
import { maxEntriesPerPage, openSeenLists, type SeenList, showEntries } from './seen-list'

interface Page {
  query?: string | null
  skip?: number
  limit?: number
}

function readSources(lists: readonly SeenList[], sources: readonly ListSource[], { query, skip, limit = 0 }: Page) {
  const { filteredTotal, listEntries } = openSources(lists, sources, query).read({
    skip,
    limit: Math.min(limit, maxEntriesPerPage),
  })
  return { filteredTotal, listEntries: showEntries(lists, listEntries) }
}

const listIdsOf = ({ database, caller }: ReadContext) =>
  readWorkspacesWithLists(database, asMember(caller)).flatMap(({ lists = [] }) => lists.map(({ id }) => id))

export const aboutManyLists: ReadHandlers = {
  async 'GET entries/search'({ query, appType, user, ...from }) {
    const opened: SeenList[] = []
    const found = await searchLists(
      { ...query, limit: Math.min(query.limit ?? 0, maxEntriesPerPage) },
      {
        workspaces: readWorkspacesWithLists(from.database, asMember(from.caller)),
        appType: Object.hasOwn(apps, appType) ? (appType as AppType) : 'base',
        async open({ id }) {
          // Others have their turn between two lists.
          await nextRound()
          const lists = await openSeenLists(from, [id])
          opened.push(...lists)
          return lists[0]
        },
      },
    )
    return { ...found, listEntries: showEntries(opened, found.listEntries) }
  },

  async 'POST users/me/entries'({ body, ...from }) {
    const sources = body.sources as ListSource[]
    const listIds = sources.map(({ listId }) => listId)
    return readSources(await openSeenLists(from, listIds), sources, body)
  },

  async 'POST users/me/entries/tags'({ body: { tagIds, filter, ...page }, user, ...from }) {
    const term: FilterTerm = tagIds?.length
      ? { type: 'userTags', modus: 'contains', tagIds: tagIds as number[] }
      : { type: 'userTags', modus: 'isEmpty', negated: true }
    const tagged = new Set(readTagAssignments(from.database, user.id).map(({ listId }) => listId))
    const listIds = listIdsOf(from).filter(listId => tagged.has(listId))
    const sources = listIds.map(listId => ({ listId, filter: combineFilterTrees({ AND: { TERMS: [term] } }, filter) }))
    return readSources(await openSeenLists(from, listIds), sources, page)
  },

  /** Whatever names this person in any of its fields for people. */
  async 'POST users/me/entries/assigned-to/:assignedToUserAllId'({ path, body, user, ...from }) {
    const find = from.database.prepare(`SELECT id FROM users WHERE ${columnOfAllId(path.assignedToUserAllId)} = ?`)
    const assigned = find.get(path.assignedToUserAllId) as { id: number } | undefined
    if (!assigned) throw new TavrikError('NOT_FOUND')
    const termsOf = ({ elements }: SeenList): FilterTerm[] =>
      elements
        .filter(({ elementcategory }) => elementcategory === elementcategoriesByName.Persons.id)
        .map(({ id }) => ({ elementId: id, modus: 'contains', filterPersons: [assigned.id] }))
    const lists = (await openSeenLists(from, listIdsOf(from))).filter(list => termsOf(list).length)
    const sources = lists.map(list => ({ listId: list.listId, filter: { OR: { TERMS: termsOf(list) } } }))
    return readSources(lists, sources, body)
  },

  'POST users/me/entries/calendar': ({ body, ...from }) => readCalendar(from, body),
  'POST users/me/entries/calendar-aggregations': ({ body, ...from }) => readCalendarTotals(from, body),
}
