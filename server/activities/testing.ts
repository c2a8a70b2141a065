/** Mara's list of tasks, for tests of what is recorded and told there. */
import type { EntryValues } from '#contract/entries'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openList } from '../lists/testing'
import type { ActAlone } from '../runtime'

/**
 * Spreads everything that openList gives into its result, and adds helpers bound to one token
 * signed in here.
 */
export async function openTalk(settings?: Parameters<typeof openList>[0]) {
  const opened = await openList(settings)
  const { runtime, people, signInSample, listId, list, field, stages } = opened
  const token = signInSample()
  // The caller is looked up by the token at each call, not once; a token that finds nobody acts as
  // an empty caller.
  const act: ActAlone = (action, identifiers, payload) =>
    runtime.actAs(people.findCaller(token) ?? {})(action, identifiers, payload)
  const titled = (title: string) => toValue(`${field('title').uuid}_text`, title)
  return {
    ...opened,
    act,
    titled,
    staged: (stage: 0 | 1 | 2) => toValue(`${field('stage').uuid}_categories`, [stages[stage]]),
    // What is in `values` is spread last, so a title given there replaces the first argument. The
    // entry gets a new uuid at each call.
    addEntry: (title: string, values?: EntryValues) =>
      act('CREATE_LIST_ENTRY', { listId, uuid: createUUID() }, { ...titled(title), ...values }),
    /** All that happened in the list, the oldest first. */
    history: async (ask = opened.ask) =>
      (
        await ask('GET lists/:listAllId/activities', { ...list, created_in: [1, 2, 3], limit: 1000 })
      ).activities.reverse(),
  }
}
export type Talk = Awaited<ReturnType<typeof openTalk>>
