import type { EntryGroups, GroupSource } from '#contract/entry-groups'
import { groupEntries } from '#shared/queries/entry-groups'
import type { Answers } from './question'
import { openSeenLists } from './seen-list'

export const aboutGroups: Answers = {
  async 'POST users/me/entries/groups'({ body, user: _, ...from }) {
    const sources = new Map((body.sources as GroupSource[]).map(source => [source.listId, source]))
    const [groups, now]: [EntryGroups, number] = [{}, Date.now()]
    for (const list of await openSeenLists(from, [...sources.keys()])) {
      groups[list.listId] = groupEntries(list, sources.get(list.listId) as GroupSource, now)
      // Others have their turn between two lists.
      await new Promise(resolve => setImmediate(resolve))
    }
    return groups
  },
}
