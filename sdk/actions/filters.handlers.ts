/*
 * Creates, changes and deprecates the filters of a list on the server, and words the message when
 * that fails. Only an update says how it looks before the answer is there: its fields are laid
 * over the held filter. The other two just send their request.
 */
import { pick } from 'es-toolkit'
import { filterKeys } from '#contract/filters'
import { type Data, defineHandlers } from '../interfaces'
import { withWordsSeen } from './names'

interface OnFilter {
  identifiers: { listId: number; uuid: string }
  payload?: { name?: string }
}
/**
 * The name in the payload comes first, so a filter that isn't held yet can be named when creating
 * it fails.
 */
const failed =
  (what: string) =>
  (data: Data, { identifiers, payload }: OnFilter) => ({
    translateId: `STORE.ERROR_MESSAGES.${what}_LIST_FILTER_FAILED`,
    translateValues: { name: payload?.name ?? data.get('LIST_FILTER', identifiers)?.name ?? '' },
  })
const pathOf = ({ listId, uuid }: OnFilter['identifiers']) => ({ listAllId: listId, filterAllId: uuid })

export default defineHandlers(() => ({
  CREATE_LIST_FILTER: {
    // The uuid comes from the identifiers and is spread last, so none in the payload can replace
    // it.
    save: ({ ask, identifiers: { listId, uuid }, payload }) =>
      ask('POST users/me/lists/:listAllId/filters', { ...payload, uuid }, { listAllId: listId }),
    getErrorMessage: failed('CREATE'),
  },
  UPDATE_LIST_FILTER: {
    narrow: (data, { identifiers, payload }) => withWordsSeen(data.get('LIST_FILTER', identifiers), payload),
    isOptimisticUpdatePossible: (data, { identifiers }) => Boolean(data.get('LIST_FILTER', identifiers)),
    // Only keys listed in filterKeys reach the held filter, and it is left alone if it isn't
    // there.
    optimistic(step, { identifiers, payload, timestamp }) {
      const filter = step.get('LIST_FILTER', identifiers)
      if (filter)
        step.set('LIST_FILTER', identifiers, { ...filter, ...pick(payload, filterKeys), updated_at: timestamp })
    },
    save: ({ ask, identifiers, payload }) =>
      ask('PUT lists/:listAllId/filters/:filterAllId', payload, pathOf(identifiers)),
    getErrorMessage: failed('UPDATE'),
  },
  DEPRECATE_LIST_FILTER: {
    save: ({ ask, identifiers }) => ask('DELETE lists/:listAllId/filters/:filterAllId', pathOf(identifiers)),
    getErrorMessage: failed('DEPRECATE'),
  },
}))
