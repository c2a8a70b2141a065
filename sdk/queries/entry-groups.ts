import type { EntryGroups, GroupSource } from '#contract/entry-groups'
import { groupEntries } from '#shared/queries/entry-groups'
import type { Collaborators, LoaderFunctions } from '../interfaces'
import { makeBreather } from './abortable'

/** Each list from where it is: those on this device are counted here, the others by the server. */
export default function makeEntryGroupsLoader({ localLists, tavrikFetch }: Collaborators) {
  return {
    async loadGroups(_, question) {
      const sources = question.sources as GroupSource[]
      const here = await Promise.all(sources.map(({ listId }) => localLists.areHere([listId])))
      const elsewhere = sources.filter((_, index) => !here[index])
      const asked = elsewhere.length ? tavrikFetch('POST users/me/entries/groups', { sources: elsewhere }) : undefined
      const groups: EntryGroups = {}
      const [now, breathe] = [Date.now(), makeBreather()]
      try {
        for (const source of sources) {
          if (elsewhere.includes(source)) continue
          groups[source.listId] = groupEntries(localLists.read(source.listId), source, now)
          await breathe()
        }
      } catch (error) {
        await asked?.catch(() => {})
        throw error
      }
      return { ...groups, ...(await asked) }
    },
  } satisfies LoaderFunctions<'GLOBAL_ENTRIES'>
}
