import { isEmptyObject, keyBy } from 'es-toolkit'
import type { IdentifiersFor } from '#contract/define'
import type { EntryPerson } from '#shared/entries/data'
import type { RecurrenceRule } from '#shared/recurrence/rule'
import { defineLoaders } from '../interfaces'
import { takeSome } from '../storage/take-views'
import { makeElementsLoader } from './elements.loaders'
import { makeLoadAll } from './views.sources'

export default defineLoaders(collaborators => {
  const { inMemoryDb, optimisticState, tavrikFetch } = collaborators
  const loadAll = makeLoadAll(collaborators)
  const loadElements = makeElementsLoader(collaborators)

  async function load({ listId, id }: IdentifiersFor<'RECURRENCE_RULE'>): Promise<RecurrenceRule> {
    await optimisticState.initialLoad
    await inMemoryDb.ensureListStateIsLoaded({ listId })
    const held = optimisticState.getData().get('RECURRENCE_RULE', { listId, id })
    if (held && inMemoryDb.isListAvailableOffline({ listId })) return held
    try {
      const rule = await tavrikFetch('GET lists/:listId/recurrence/rules/:ruleId', { listId, ruleId: id })
      await inMemoryDb.update(step => takeSome(step, 'RECURRENCE_RULES', { listId }, [rule]))
      return rule
    } catch (error) {
      if (held) return held
      throw error
    }
  }

  return {
    RECURRENCE_RULES: {
      load: ({ listId }) =>
        loadAll('RECURRENCE_RULES', { listId }, () => tavrikFetch('GET lists/:listId/recurrence/rules', { listId })),
    },
    RECURRENCE_RULE: {
      load,
      async getVirtualOccurrenceAtSequence({ listId, id }, { sequence }) {
        const rule = await load({ listId, id })
        if (isEmptyObject(rule.template)) return null
        const [library, { createRecurrenceRuleUtils }, { joinComputedValuesToVirtualOccurrences }] = await Promise.all([
          import('rrule-temporal'),
          import('#shared/recurrence/occurrences'),
          import('#shared/recurrence/templates'),
        ]).catch(collaborators.failToLoad)
        const { getOccurrenceAtSequence, buildEntriesForOccurrences } = createRecurrenceRuleUtils(library)
        const { date } = getOccurrenceAtSequence({ rule, sequence })
        if (date === null) return null
        const elements = await loadElements({ listId })
        const ruleElement = elements.find(element => element.id === rule.elementId)
        if (!ruleElement) return null
        const data = optimisticState.getData()
        const [occurrence] = joinComputedValuesToVirtualOccurrences({
          virtualOccurrences: buildEntriesForOccurrences({ rule, occurrences: [{ sequence, date }], ruleElement }),
          elements,
          usersById: keyBy(
            [...(data.get('USERS', {}) ?? []), ...[data.get('CURRENT_USER', {}) ?? []].flat()],
            user => user.id,
          ) as Record<number, EntryPerson>,
          getEntryForIdentifiers: identifiers => data.get('LIST_ENTRY', identifiers),
        })
        return occurrence ?? null
      },
    },
  }
})
