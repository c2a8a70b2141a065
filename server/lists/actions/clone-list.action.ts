import type { List } from '#contract/lists'
import { defineAction } from '../../action'
import { findMadeLists } from '../changing'
import { cloneAtOnce, cloneInSteps, needsSteps } from '../cloning/clone-in-steps'
import { cloneStepwise } from '../cloning/clone-lists'
import { getRecord } from '../records'
import { showList } from '../show-list'

export default defineAction(
  'CLONE_LIST',
  ({ identifiers: { id }, payload: { cloneEntries = true, ...wanted }, ...call }) => {
    const lists = [{ id, ...wanted }]
    const { result, changes } = cloneAtOnce(call, cloneEntries ? lists : [], cloneStepwise(call, lists, cloneEntries))
    return { result: result[0] as List, changes }
  },
  {
    inSteps({ identifiers: { id }, payload: { cloneEntries = true, ...wanted }, ...call }) {
      const lists = [{ id, ...wanted, isBuilding: true }]
      if (!cloneEntries || !needsSteps(call, lists)) return undefined
      // The answer was lost, and the device asks again.
      const [known] = findMadeLists(call, [wanted])
      const cloning = known
        ? Promise.resolve([known])
        : cloneInSteps(call, current => cloneStepwise(current, lists, true))
      return cloning.then(([copy]) => {
        // Whoever asks again may no longer see all of it.
        const after = showList(call, getRecord(call.database, 'lists', copy?.id as number))
        return { result: after, changes: [{ resource: 'LIST', after }] }
      })
    },
  },
)
