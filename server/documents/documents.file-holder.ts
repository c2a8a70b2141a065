import { openContent } from '#shared/documents/content'
import { defineFileHolders, findAddressed, holderParts } from '../files/holder'
import { findRight, permits, workspaceTarget } from '../rights/rights'
import { versions } from './versions'

/** Those of the text itself are noted as it is written: an update says nothing of the others. */
export default defineFileHolders({
  table: 'documentVersions',
  openReader:
    from =>
    ({ holderId }) => {
      const version = versions.find(from.database, holderId)
      return version !== undefined && permits(findRight(from, workspaceTarget(version.workspaceId)), 'getWorkspace')
    },
  records: {
    resources: ['DOCUMENT_VERSION'],
    endsWhenDeprecated: true,
    findNamed: ({ snapshot }) => ({
      snapshot: openContent([snapshot]).findFileAddresses().flatMap(findAddressed),
    }),
    findSource: ({ workspaceId }) => ({ holder: 'workspaces', holderId: workspaceId, part: holderParts.document }),
  },
})
