import { neededRights } from '#contract/rights'
import { defineAction } from '../../action'
import { readWhole, requireDocument } from '../documents'
import { addVersion } from '../versions'

export default defineAction('CREATE_DOCUMENT_VERSION', call => {
  const { identifiers, payload } = call
  requireDocument(call, identifiers.workspaceId, neededRights.CREATE_DOCUMENT_VERSION)
  return addVersion(call, identifiers, { name: payload.name ?? null, snapshot: readWhole(payload.snapshot) })
})
