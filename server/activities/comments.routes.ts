import type { Activity } from '#contract/activities'
import type { AllId } from '#contract/define'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { getId } from '../lists/records'
import { defineRoutes } from '../routes'
import type { Database } from '../runtime'
import { readSeen } from './comments'
import { getActivityIdentifiers, getEntryKeys } from './named'

type CommentPath<Name extends string> = { database: Database; path: Record<Name, AllId> }

const list = ({ database, path }: CommentPath<'listAllId'>) => ({ listId: getId(database, 'lists', path.listAllId) })
const workspace = ({ database, path }: CommentPath<'workspaceAllId'>) => ({
  workspaceId: getId(database, 'workspaces', path.workspaceAllId),
})
function entry(asked: CommentPath<'listAllId' | 'entryAllId'>) {
  const { listId } = list(asked)
  return { listId, listEntryUuid: getEntryKeys(asked.database, listId, asked.path.entryAllId).uuid }
}
const named = ({ database, path }: CommentPath<'activityAllId'>) => getActivityIdentifiers(database, path.activityAllId)
const inList = (asked: CommentPath<'listAllId' | 'activityAllId'>) => ({ ...list(asked), uuid: named(asked).uuid })
const inWorkspace = (asked: CommentPath<'workspaceAllId' | 'activityAllId'>) => ({
  ...workspace(asked),
  uuid: named(asked).uuid,
})
const uuidIn = ({ body }: { body: { uuid?: string } }) => ({ uuid: body.uuid ?? createUUID() })
const source = (asked: CommentPath<'activityAllId'>) => ({ sourceActivityIdentifiers: named(asked) })

function found(activity: Activity | undefined): Activity {
  if (!activity) throw new TavrikError('NOT_FOUND', 'There is no such comment')
  return activity
}

export default defineRoutes({
  'POST users/me/lists/:listAllId/activities': call =>
    call.act('CREATE_LIST_COMMENT', { ...list(call), ...uuidIn(call) }, call.body),
  'POST users/me/lists/:listAllId/entries/:entryAllId/activities': call =>
    call.act('CREATE_LIST_ENTRY_COMMENT', { ...entry(call), ...uuidIn(call) }, call.body),
  'POST users/me/workspaces/:workspaceAllId/activities': call =>
    call.act('CREATE_WORKSPACE_COMMENT', { ...workspace(call), ...uuidIn(call) }, call.body),

  'POST activities/:activityAllId/copy/lists/:listAllId': call =>
    call.act('COPY_LIST_COMMENT_FROM_ACTIVITY', { ...list(call), ...uuidIn(call) }, source(call)),
  'POST activities/:activityAllId/copy/lists/:listAllId/entries/:entryAllId': call =>
    call.act('COPY_LIST_ENTRY_COMMENT_FROM_ACTIVITY', { ...entry(call), ...uuidIn(call) }, source(call)),
  'POST activities/:activityAllId/copy/workspaces/:workspaceAllId': call =>
    call.act('COPY_WORKSPACE_COMMENT_FROM_ACTIVITY', { ...workspace(call), ...uuidIn(call) }, source(call)),
  async 'POST activities/:activityAllId/convert/lists/:listAllId/entries'(call) {
    const activityIdentifiers = named(call)
    const identifiers = { ...list(call), ...uuidIn({ body: call.body.entryPrototype }) }
    const entry = await call.act('CONVERT_COMMENT_TO_ENTRY', identifiers, { activityIdentifiers })
    return { entry, activity: found(readSeen(call, activityIdentifiers)) }
  },

  'GET lists/:listAllId/activities/:activityAllId': call => found(readSeen(call, inList(call))),
  'PUT lists/:listAllId/activities/:activityAllId': call => call.act('UPDATE_LIST_COMMENT', inList(call), call.body),
  'DELETE lists/:listAllId/activities/:activityAllId': call => call.act('DEPRECATE_LIST_COMMENT', inList(call), {}),
  'POST lists/:listAllId/activities/:activityAllId/reactions': call =>
    call.act('ADD_LIST_COMMENT_REACTION', inList(call), call.body),
  'DELETE lists/:listAllId/activities/:activityAllId/reactions': call =>
    call.act('DEPRECATE_LIST_COMMENT_REACTION', inList(call), call.query),

  'GET workspaces/:workspaceAllId/activities/:activityAllId': call => found(readSeen(call, inWorkspace(call))),
  'PUT workspaces/:workspaceAllId/activities/:activityAllId': call =>
    call.act('UPDATE_WORKSPACE_COMMENT', inWorkspace(call), call.body),
  'DELETE workspaces/:workspaceAllId/activities/:activityAllId': call =>
    call.act('DEPRECATE_WORKSPACE_COMMENT', inWorkspace(call), {}),
  'POST workspaces/:workspaceAllId/activities/:activityAllId/reactions': call =>
    call.act('ADD_WORKSPACE_COMMENT_REACTION', inWorkspace(call), call.body),
  'DELETE workspaces/:workspaceAllId/activities/:activityAllId/reactions': call =>
    call.act('DEPRECATE_WORKSPACE_COMMENT_REACTION', inWorkspace(call), call.query),
})
