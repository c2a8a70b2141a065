import type { EntryGroups, GroupSource } from '#contract/entry-groups'
import type { GraphData, GraphParameters } from '#contract/graph'
import { groupEntries } from '#shared/queries/entry-groups'
import { readGraph } from '#shared/queries/graph'
import { nextRound } from '../core/pieces'
import type { ReadHandlers } from './question'
import { openSeenList, openSeenLists } from './seen-list'

export const aboutGroups: ReadHandlers = {
  async 'POST users/me/entries/groups'({ body, user: _, ...from }) {
    const sources = new Map((body.sources as GroupSource[]).map(source => [source.listId, source]))
    const [groups, now]: [EntryGroups, number] = [{}, Date.now()]
    for (const list of await openSeenLists(from, [...sources.keys()])) {
      groups[list.listId] = groupEntries(list, sources.get(list.listId) as GroupSource, now)
      // Others have their turn between two lists.
      await nextRound()
    }
    return groups
  },

  async 'POST lists/:listAllId/entries/filter/graph'({ path, body: { filter, graphParameters }, user: _, ...from }) {
    const list = await openSeenList(from, path.listAllId)
    const find = from.database.prepare('SELECT id, shortId, name FROM lists WHERE id = ?')
    return {
      list: find.get(list.listId) as GraphData['list'],
      ...readGraph(list, { filter, graphParameters: graphParameters as GraphParameters }),
    }
  },
}
