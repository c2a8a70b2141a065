import { createUUID } from '#shared/random'
import { giveOwnerAccess } from '../accesses/accesses'
import { defineAction } from '../action'
import { addRecord, findRecords } from './records'
import { requireRight, workspacePlace } from './rights'

export default defineAction('CREATE_WORKSPACE', ({ database, caller, user, now, payload }) => {
  const { parentWorkspaceId = null } = payload
  if (parentWorkspaceId !== null) requireRight({ database, caller }, workspacePlace(parentWorkspaceId), 'createWorkspaceInWorkspace')
  const siblings = parentWorkspaceId === null ? [] : findRecords(database, 'workspaces', 'parentWorkspaceId = ?', parentWorkspaceId)
  const result = addRecord(database, 'workspaces', {
    uuid: payload.uuid ?? createUUID(),
    name: payload.name.trim(),
    description: payload.description,
    resourceType: payload.resourceType ?? 'folder',
    parentWorkspaceId,
    organizationId: payload.organizationId,
    visibility: payload.visibility ?? 1,
    settings: { ...payload.settings },
    sortOrder: Math.max(-1, ...siblings.map(({ sortOrder }) => sortOrder ?? 0)) + 1,
    created_by: user.id,
    created_at: now,
    updated_at: now,
  })
  const access = giveOwnerAccess({ database, caller, now }, workspacePlace(result.id as number), user.id)
  return {
    result,
    changes: [
      { resource: 'WORKSPACE', after: result },
      { resource: 'ACCESS', after: access },
    ],
  }
})
