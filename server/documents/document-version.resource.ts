import { defineResource } from '../resource'
import { findRight, workspaceTarget } from '../rights/rights'
import { findVersion } from './versions'

export default defineResource('DOCUMENT_VERSION', {
  read: (from, identifiers) =>
    findRight(from, workspaceTarget(identifiers.workspaceId)) && findVersion(from.database, identifiers),
})
