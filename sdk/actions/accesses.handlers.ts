/**
 * Sharing lists, workspaces and organizations. Whoever asks gets all accesses of the place; the server answers with the
 * one.
 */
import { omitBy } from 'es-toolkit'
import { type Access, type ChangedAccess, usualPublicRoleId } from '#contract/accesses'
import type { PayloadOf } from '#contract/define'
import type { List } from '#contract/lists'
import { takingBack } from '#shared/utils/merge'
import { type AnyAction, type Ask, type Data, type DataStep, defineHandlers, type ErrorMessage } from '../interfaces'
import { findAccesses, type Holder, setAccesses, takeAccess, takeAccesses, withAccess } from '../storage/people'
import { askForAccesses } from '../transport/accesses'

type On<Payload> = { identifiers: Holder; payload: Payload }
type OnAccess = On<{ uuid: string }>

/** How the answer behind a result is laid in: it holds more than the result does. */
const merges = new WeakMap<readonly Access[], (step: DataStep) => void>()
const merge = (step: DataStep, result: readonly Access[]) => merges.get(result)?.(step)
function resultOf(accesses: readonly Access[], lay: (step: DataStep) => void): readonly Access[] {
  const result = [...accesses]
  merges.set(result, lay)
  return result
}

async function answered(
  { data, identifiers, ask }: { data: Data; identifiers: Holder; ask: Ask },
  asking: Promise<ChangedAccess>,
) {
  const answer = await asking
  if (!answer) return null
  // It is saved, also where its caller may not read the others.
  const others =
    findAccesses(data, identifiers) ??
    (await askForAccesses(ask, identifiers).then(
      ({ accesses }) => accesses,
      (): Access[] => [],
    ))
  return resultOf(withAccess(others, answer.access), step => takeAccess(step, identifiers, answer))
}

const findHeld = (data: Data, { identifiers, payload }: OnAccess) =>
  findAccesses(data, identifiers)?.find(({ uuid }) => uuid === payload.uuid)
const isHeld = (data: Data, action: OnAccess) => Boolean(findHeld(data, action))

function findRecipient(
  data: Data,
  { userUUID, groupUUID }: PayloadOf<'CREATE_WORKSPACE_ACCESS'>,
): Pick<Access, 'userId' | 'groupId'> | undefined {
  const user = data.get('USERS', {})?.find(({ uuid }) => uuid === userUUID)
  const group = userUUID ? undefined : data.get('GROUPS', {})?.find(({ uuid }) => uuid === groupUUID)
  return user ? { userId: user.id } : group && { groupId: group.id }
}

const given = <Values extends object>(values: Values) => omitBy(values, value => value === undefined) as Partial<Access>

const creating = (resourceType: 'List' | 'Workspace', usualRoleId: string) => ({
  merge,
  isOptimisticUpdatePossible: (data: Data, { identifiers, payload }: On<PayloadOf<'CREATE_LIST_ACCESS'>>) =>
    Boolean(!payload.provider && findAccesses(data, identifiers) && findRecipient(data, payload)),
  optimistic(step: DataStep, action: On<PayloadOf<'CREATE_LIST_ACCESS'>>) {
    const { identifiers, payload } = action
    const { uuid, roleId = usualRoleId, elementRestrictions, entryRestrictions } = payload
    const held = findAccesses(step, identifiers)
    const recipient = findRecipient(step, payload)
    if (!held || !recipient || isHeld(step, action)) return
    const place = { resourceType, resourceId: Object.values(identifiers)[0] as number, ...identifiers }
    setAccesses(step, identifiers, [
      ...held,
      { uuid, roleId, ...place, ...recipient, ...given({ elementRestrictions, entryRestrictions }) },
    ])
  },
  getErrorMessage: (): ErrorMessage => ({ translateId: 'SHARE_DIALOG.ERROR_MESSAGES.ADD_MEMBER_FAILED' }),
})

function describeRoleChange(data: Data, action: OnAccess): ErrorMessage {
  const id = findHeld(data, action)?.userId
  const user = id ? data.get('USER', { id }) : undefined
  return user
    ? { translateId: 'STORE.ERROR_MESSAGES.ASSIGN_ROLE_FAILED', translateValues: { user: user.fullname } }
    : { translateId: 'STORE.ERROR_MESSAGES.UPDATE_ACCESS_FAILED' }
}

const updating = {
  merge,
  isOptimisticUpdatePossible: isHeld,
  optimistic(step: DataStep, { identifiers, payload }: OnAccess) {
    const changed = findAccesses(step, identifiers)?.map(access =>
      access.uuid === payload.uuid ? { ...access, ...given(payload) } : access,
    )
    if (changed) setAccesses(step, identifiers, changed)
  },
  getErrorMessage: describeRoleChange,
}

const removalFailed = (): ErrorMessage => ({ translateId: 'STORE.ERROR_MESSAGES.DELETE_ACCESS_FAILED' })
const deleting = {
  merge,
  isOptimisticUpdatePossible: isHeld,
  optimistic(step: DataStep, { identifiers, payload }: OnAccess) {
    const left = findAccesses(step, identifiers)?.filter(({ uuid }) => uuid !== payload.uuid)
    if (left) setAccesses(step, identifiers, left)
  },
  getErrorMessage: removalFailed,
}

type OnList = { identifiers: { id: number }; timestamp: string }
const isListHeld = (data: Data, { identifiers }: OnList) => Boolean(data.get('LIST', identifiers))

function showPublicAccess(step: DataStep, { identifiers, timestamp }: OnList, roleId: string | null): void {
  const list = step.get('LIST', identifiers)
  const publicAccess =
    roleId === null ? null : ({ ...list?.publicAccess, provider: 'public', roleId } as List['publicAccess'])
  if (list) step.set('LIST', identifiers, { ...list, isPublic: roleId !== null, publicAccess, updated_at: timestamp })
}

/** With the role that it had: a list that only took answers in must not come back for everybody to read. */
function restorePublicAccess(data: Data, { identifiers }: OnList, made: string | null): AnyAction {
  const roleId = data.get('LIST', identifiers)?.publicAccess?.roleId
  return roleId
    ? { action: 'PUBLISH_LIST', identifiers, payload: takingBack({ roleId: made }, { roleId }) }
    : { action: 'UNPUBLISH_LIST', identifiers, payload: takingBack({ roleId: made }, {}) }
}

export default defineHandlers(() => ({
  CREATE_LIST_ACCESS: {
    ...creating('List', 'listAdmin'),
    save: call =>
      answered(call, call.ask('POST lists/:listAllId/accesses', call.payload, { listAllId: call.identifiers.listId })),
  },
  UPDATE_LIST_ACCESS: {
    ...updating,
    save({ payload: { uuid, ...values }, ...call }) {
      return answered(
        call,
        call.ask('PUT lists/:listAllId/accesses/:accessAllId', values, {
          listAllId: call.identifiers.listId,
          accessAllId: uuid,
        }),
      )
    },
  },
  DELETE_LIST_ACCESS: {
    ...deleting,
    save: call =>
      answered(
        call,
        call.ask('DELETE lists/:listAllId/accesses/:accessAllId', {
          listAllId: call.identifiers.listId,
          accessAllId: call.payload.uuid,
        }),
      ),
  },
  REPLACE_LIST_USER: {
    async save({ ask, identifiers, payload: { userId, replacementUserId } }) {
      const answer = await ask(
        'PUT lists/:listAllId/users/:userId/replace',
        { replacementUserId },
        { listAllId: identifiers.listId, userId },
      )
      return resultOf(answer.accesses, step => takeAccesses(step, identifiers, answer))
    },
    merge,
    getErrorMessage: () => ({ translateId: 'STORE.ERROR_MESSAGES.REPLACE_LIST_USER_FAILED' }),
  },

  CREATE_WORKSPACE_ACCESS: {
    ...creating('Workspace', 'workspaceAdmin'),
    save: call =>
      answered(
        call,
        call.ask('POST workspaces/:workspaceAllId/accesses', call.payload, {
          workspaceAllId: call.identifiers.workspaceId,
        }),
      ),
  },
  UPDATE_WORKSPACE_ACCESS: {
    ...updating,
    save({ payload: { uuid, ...values }, ...call }) {
      const address = { workspaceAllId: call.identifiers.workspaceId, accessAllId: uuid }
      return answered(call, call.ask('PUT workspaces/:workspaceAllId/accesses/:accessAllId', values, address))
    },
  },
  DELETE_WORKSPACE_ACCESS: {
    ...deleting,
    save(call) {
      const address = { workspaceAllId: call.identifiers.workspaceId, accessAllId: call.payload.uuid }
      return answered(call, call.ask('DELETE workspaces/:workspaceAllId/accesses/:accessAllId', address))
    },
  },

  CREATE_ORGANIZATION_ACCESS: {
    save: call =>
      answered(call, call.ask('POST organizations/:organizationId/accesses', call.payload, call.identifiers)),
    merge,
    getErrorMessage: () => ({ translateId: 'SHARE_DIALOG.ERROR_MESSAGES.ADD_MEMBER_FAILED' }),
  },
  UPDATE_ORGANIZATION_ACCESS: {
    save({ payload: { uuid, roleId }, ...call }) {
      return answered(
        call,
        call.ask(
          'PUT organizations/:organizationId/accesses/:accessAllId',
          { roleId },
          { ...call.identifiers, accessAllId: uuid },
        ),
      )
    },
    merge,
    getErrorMessage: describeRoleChange,
  },
  DELETE_ORGANIZATION_ACCESS: {
    save: call =>
      answered(
        call,
        call.ask('DELETE organizations/:organizationId/accesses/:accessAllId', {
          ...call.identifiers,
          accessAllId: call.payload.uuid,
        }),
      ),
    merge,
    getErrorMessage: removalFailed,
  },

  PUBLISH_LIST: {
    isOptimisticUpdatePossible: isListHeld,
    optimistic: (step, action) => showPublicAccess(step, action, action.payload.roleId || usualPublicRoleId),
    getUndoAction: (data, action) => restorePublicAccess(data, action, action.payload.roleId || usualPublicRoleId),
    save: ({ ask, identifiers, payload }) =>
      ask('PUT lists/:listAllId/publish', payload, { listAllId: identifiers.id }),
  },
  UNPUBLISH_LIST: {
    isOptimisticUpdatePossible: isListHeld,
    optimistic: (step, action) => showPublicAccess(step, action, null),
    getUndoAction: (data, action) => restorePublicAccess(data, action, null),
    save: ({ ask, identifiers, payload }) =>
      ask('PUT lists/:listAllId/unpublish', { listAllId: identifiers.id, ...payload }),
  },
}))
