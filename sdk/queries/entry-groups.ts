/*
 * Counts the entries of several lists in groups and returns one record by list id. The request for
 * lists that are not kept starts first and runs while the others are counted one by one, with a
 * pause after each.
 */
import type { EntryGroups, GroupSource } from '#contract/entry-groups'
import { groupEntries } from '#shared/queries/entry-groups'
import type { Collaborators, LoaderFunctions } from '../interfaces'
import { makeBreather } from './abortable'

/**
 * Each list from where it is: those on this device are counted here, the others by the server. When that does not answer,
 * its lists are missing.
 */
export default function makeEntryGroupsLoader({ localLists, tavrikFetch }: Collaborators) {
  return {
    async loadGroups(_, question) {
      const sources = question.sources as GroupSource[]
      const here = await Promise.all(sources.map(({ listId }) => localLists.areHere([listId])))
      const elsewhere = sources.filter((_, index) => !here[index])
      const asked = elsewhere.length ? tavrikFetch('POST users/me/entries/groups', { sources: elsewhere }) : undefined
      // Settled from the start, so a request that fails during the counting is not an unhandled
      // rejection. With nothing to ask it yields undefined, which adds no groups.
      const answered = Promise.allSettled([asked])
      const groups: EntryGroups = {}
      const now = Date.now()
      const breathe = makeBreather()
      for (const source of sources) {
        if (elsewhere.includes(source)) continue
        groups[source.listId] = groupEntries(localLists.read(source.listId), source, now)
        await breathe()
      }
      const [answer] = await answered
      // Only when no list was counted here is there nothing to return but the error.
      if (answer.status === 'rejected' && elsewhere.length === sources.length) throw answer.reason
      return answer.status === 'rejected' ? groups : { ...groups, ...answer.value }
    },
  } satisfies LoaderFunctions<'GLOBAL_ENTRIES'>
}
