import type { List } from '#contract/lists'
import { defineAction } from '../../action'
import { cloneLists } from '../cloning/clone-lists'

export default defineAction(
  'CLONE_LIST',
  ({ identifiers: { id }, payload: { workspaceId, uuid, name, cloneEntries = true }, ...call }) => {
    const { result, changes } = cloneLists(call, [{ id, workspaceId, uuid, name }], cloneEntries)
    return { result: result[0] as List, changes }
  },
)
