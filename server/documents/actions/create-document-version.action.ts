import { neededRights } from '#contract/rights'
import { defineAction } from '../../action'
import { readWhole, requireDocument } from '../documents'
import { versions } from '../versions'

export default defineAction('CREATE_DOCUMENT_VERSION', call => {
  const { database, user, now, identifiers, payload } = call
  const { workspaceId, uuid } = identifiers
  requireDocument(call, workspaceId, neededRights.CREATE_DOCUMENT_VERSION)
  const after = versions.add(database, {
    uuid,
    workspaceId,
    name: payload.name ?? null,
    snapshot: readWhole(payload.snapshot),
    created_by: user.id,
    created_at: now,
    updated_at: now,
  })
  return { result: after, changes: [{ resource: 'DOCUMENT_VERSION', after }] }
})
