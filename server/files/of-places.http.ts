/**
 * Files for a list or workspace itself, which stay there, and for what is still to name them: comments, texts, and entries
 * that are to come.
 */
import { neededRights } from '#contract/rights'
import { TavrikError } from '#shared/errors/errors'
import type { Permission } from '#shared/people/roles'
import { getElement } from '../elements/elements'
import { requireFilesField } from '../entries/files/files-of-entries'
import { getVisibleList } from '../entries/visible-list'
import { findUploadRules } from '../forms/public-forms'
import { listOf, workspaceOf } from '../lists/changing'
import {
  type AccessTarget,
  findRight,
  listTarget,
  permits,
  type ReadContext,
  requireRight,
  workspaceTarget,
} from '../rights/rights'
import { defineHttp } from '../routes'
import { receiveFile } from './receive'

function requireOneOf(from: ReadContext, place: AccessTarget, permissions: readonly Permission[]): void {
  const right = findRight(from, place)
  if (!permissions.some(permission => permits(right, permission)))
    throw new TavrikError(right ? 'FORBIDDEN' : 'NOT_FOUND')
}

export default defineHttp({
  async 'POST lists/:listAllId/files'(call) {
    const { id: listId } = listOf(call)
    requireOneOf(call, listTarget(listId), neededRights.UPLOAD_LIST_FILE.oneOf)
    // Who only fills in forms has no files there.
    const isLaid = permits(findRight(call, listTarget(listId)), 'getListFiles')
    return Response.json(await receiveFile(call, { listId, isLaid, rules: findUploadRules(call, listId) }))
  },
  async 'POST lists/:listAllId/elements/:elementAllId/files'(call) {
    const { id: listId } = listOf(call)
    requireRight(call, listTarget(listId), neededRights.UPLOAD_LIST_FILE_FOR_ELEMENT)
    const element = getElement(call.database, listId, call.path.elementAllId)
    requireFilesField(getVisibleList(call, listId), element.uuid)
    return Response.json(await receiveFile(call, { listId, rules: findUploadRules(call, listId, element) }))
  },
  async 'POST workspaces/:workspaceAllId/files'(call) {
    const { id: workspaceId } = workspaceOf(call)
    requireOneOf(call, workspaceTarget(workspaceId), neededRights.UPLOAD_WORKSPACE_FILE.oneOf)
    return Response.json(await receiveFile(call, { workspaceId, isLaid: true }))
  },
})
