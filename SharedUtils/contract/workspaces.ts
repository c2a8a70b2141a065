/**
 * Workspaces form a tree. Those in one parent are ordered by `sortOrder`, those at the top by each person's
 * `sortedWorkspaceIds`.
 */
import type { Access } from '#contract/accesses'
import { based } from '#contract/base'
import { actions, carries, integer, loaders, requests, type } from '#contract/define'
import type { StoredFile } from '#contract/files'
import type { Renamed, Workspace } from '#contract/lists'
import {
  isAmong,
  newPlaceFields,
  optionalInteger,
  pickedFile,
  placeFields,
  reordering,
  targetApp,
  uploadToPlace,
  visibility,
} from '#contract/place-values'
import { fullnameMaximumLength, type User } from '#contract/users'
import { name, optionalUuid } from '#contract/values'
import { workspaceResourceTypes } from '#shared/constants/data-model/resources'
import { isEmailAddress } from '#shared/text/email-address'

const ofWorkspace = { resource: 'WORKSPACE', result: type<Workspace>() } as const
const answer = type<Workspace>()

export const workspaceActions = actions({
  /** Inside another one it belongs to that one's organization. */
  CREATE_WORKSPACE: {
    ...ofWorkspace,
    identifiers: {},
    payload: {
      ...placeFields,
      ...newPlaceFields,
      name,
      resourceType: { type: ['string', 'absent'], customCheck: isAmong(workspaceResourceTypes) },
      parentWorkspaceId: { type: ['number', 'null', 'absent'] },
      organizationId: { type: ['number', 'null', 'absent'] },
    },
  },
  /** Two people have one chat, whoever of them begins it. */
  ENSURE_PRIVATE_CHAT: { ...ofWorkspace, identifiers: {}, payload: { targetUserId: integer } },
  UPDATE_WORKSPACE: { ...ofWorkspace, payload: { ...placeFields, ...based }, result: type<Workspace & Renamed>() },
  UPDATE_WORKSPACE_VISIBILITY: { ...ofWorkspace, payload: { visibility, ...based } },
  /** Null: to the top. Without an anchor it comes first. */
  MOVE_WORKSPACE_TO_WORKSPACE: {
    ...ofWorkspace,
    payload: {
      parentWorkspaceId: { type: ['number', 'null'], default: null },
      beforeAnchorId: optionalInteger,
      ...based,
    },
  },
  REORDER_WORKSPACES_OF_WORKSPACE: { ...ofWorkspace, payload: reordering },
  /** With all that lies in it. */
  DEPRECATE_WORKSPACE: { ...ofWorkspace, payload: based },
  /** With all that was archived together with it. */
  RESTORE_WORKSPACE: { ...ofWorkspace, payload: based },
  /** Answers with the copy, which stands beside the original. */
  CLONE_WORKSPACE: { ...ofWorkspace, payload: { uuid: optionalUuid, name: placeFields.name } },
  TRANSFER_WORKSPACE_OWNERSHIP: { ...ofWorkspace, payload: { userId: integer } },
  TRANSFER_WORKSPACE_TO_ORGANIZATION: { ...ofWorkspace, payload: { organizationId: integer } },
  TRANSFER_WORKSPACE_APP_OWNERSHIP: { ...ofWorkspace, payload: targetApp },
  UPLOAD_WORKSPACE_IMAGE: { ...ofWorkspace, payload: pickedFile },
  UPLOAD_WORKSPACE_COVER_IMAGE: { ...ofWorkspace, payload: pickedFile },
  DELETE_WORKSPACE_IMAGE: { ...ofWorkspace, payload: {} },
  DELETE_WORKSPACE_COVER_IMAGE: { ...ofWorkspace, payload: {} },
  UPLOAD_WORKSPACE_FILE: { ...ofWorkspace, payload: { ...uploadToPlace, ...pickedFile }, result: type<StoredFile>() },
  DELETE_WORKSPACE_FILE: { ...ofWorkspace, payload: { fileId: integer }, result: type<null>() },
})

const upload = { isUpload: true, body: { uuid: optionalUuid } } as const

export const workspaceRequests = requests({
  'GET users/me/workspacesWithLists': { isOpenToGuests: true, answer: type<Workspace[]>() },
  /** Those that this person could restore, each with the lists that would come back. */
  'GET users/me/deprecated-workspaces': { answer: type<Workspace[]>() },
  'POST users/me/chats': carries(workspaceActions.ENSURE_PRIVATE_CHAT),
  /** For somebody who may have no account yet: they get a mail with the way in, and a chat that waits for them. */
  'POST users/me/chats/invite': {
    body: {
      name: { type: 'string', max: fullnameMaximumLength },
      email: { type: 'string', customCheck: isEmailAddress },
    },
    answer,
  },
  'POST workspaces': carries(workspaceActions.CREATE_WORKSPACE),
  'GET workspaces/:workspaceAllId': { isOpenToGuests: true, answer },
  'PUT workspaces/:workspaceAllId': carries(workspaceActions.UPDATE_WORKSPACE),
  'PUT workspaces/:workspaceAllId/visibility': carries(workspaceActions.UPDATE_WORKSPACE_VISIBILITY),
  'PUT workspaces/:workspaceAllId/move': {
    body: workspaceActions.MOVE_WORKSPACE_TO_WORKSPACE.payload,
    answer: type<{ user: User; workspaces: Workspace[] }>(),
  },
  /** Answers with the workspaces in it. */
  'PUT workspaces/:workspaceAllId/workspaces/sort': { body: reordering, answer: type<Workspace[]>() },
  'DELETE workspaces/:workspaceAllId': { query: based, answer },
  'PUT deprecated-workspaces/:workspaceAllId/restore': { query: based, answer },
  'POST workspaces/:workspaceAllId/clone': {
    body: workspaceActions.CLONE_WORKSPACE.payload,
    answer: type<{ workspace: Workspace; access: Access }>(),
  },
  'PUT workspaces/:workspaceAllId/owner': { body: { userId: integer }, answer },
  'PUT workspaces/:workspaceAllId/organization': { body: { organizationId: integer }, answer },
  'PUT workspaces/:workspaceAllId/apps/:targetAppType/owner': { answer },
  'POST workspaces/:workspaceAllId/image': { ...upload, answer },
  'POST workspaces/:workspaceAllId/cover-image': { ...upload, answer },
  'DELETE workspaces/:workspaceAllId/image': { answer },
  'DELETE workspaces/:workspaceAllId/cover-image': { answer },
  'POST workspaces/:workspaceAllId/files': { ...upload, body: uploadToPlace, answer: type<StoredFile>() },
  'GET workspaces/:workspaceAllId/files/:fileAllId/model': { isOpenToGuests: true, answer: type<StoredFile>() },
  'DELETE workspaces/:workspaceAllId/files/:fileAllId': { answer: type<null>() },
})

export const workspaceLoaders = loaders({
  WORKSPACES_WITH_LISTS: { load: { result: type<readonly Workspace[]>() } },
  WORKSPACES: { loadDeprecated: { result: type<Workspace[]>() } },
  /** Also by its short id or uuid. */
  WORKSPACE: { load: { identifiers: { id: { type: ['number', 'string'] } }, result: type<Workspace>() } },
})

declare module '#contract/define' {
  interface Actions extends WorkspaceActions {}
  interface Requests extends WorkspaceRequests {}
  interface LoaderAreas {
    workspaces: typeof workspaceLoaders
  }
}
type WorkspaceActions = typeof workspaceActions
type WorkspaceRequests = typeof workspaceRequests

declare module '#shared/settings/settings' {
  interface UserSettings {
    /** The workspaces at the top, in this person's order. Those that it does not name follow. */
    sortedWorkspaceIds?: readonly number[]
  }
}
