import { defineFileHolders, findNamedIn } from '../files/holder'
import { readListsIn } from '../lists/changing'
import { findRight, listTarget, permits, workspaceTarget } from '../rights/rights'

const pictures: readonly string[] = ['imageId', 'coverImageId']

/** What lies in a folder itself, and its document, are for those who read it; its pictures for all who see it around a list. */
export default defineFileHolders({
  table: 'workspaces',
  openReader:
    from =>
    ({ holderId, part }) =>
      permits(findRight(from, workspaceTarget(holderId)), 'getWorkspace') ||
      (pictures.includes(part) &&
        readListsIn(from.database, holderId).some(({ id }) => findRight(from, listTarget(id)))),
  records: {
    resources: ['WORKSPACE'],
    findNamed: workspace =>
      findNamedIn(workspace, { ids: ['imageId', 'coverImageId'], texts: ['settings', 'description'] }),
  },
})
