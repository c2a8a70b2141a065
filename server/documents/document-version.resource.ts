import { findRight, workspacePlace } from '../lists/rights'
import { defineResource } from '../resource'
import { findVersion } from './versions'

export default defineResource('DOCUMENT_VERSION', {
  read: (from, identifiers) => findRight(from, workspacePlace(identifiers.workspaceId)) && findVersion(from.database, identifiers),
})
