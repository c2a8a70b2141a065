/**
 * Lays what the server says of people, groups and accesses into the data. Each reads and writes in one step, so none
 * loses another's records.
 */
import { isEqual, partition } from 'es-toolkit'
import type { Access, Accesses, OwnAccess, Recipients } from '#contract/accesses'
import type { Group } from '#contract/groups'
import type { User } from '#contract/users'
import { resourceVisibilityTypes } from '#shared/constants/data-model/access'
import { byId } from '#shared/people/groups'
import type { Data, DataStep } from '../interfaces'
import { isOutdated } from './merge'

/** More than so many newcomers are written as one list, and told as one. */
const maxAlone = 20

export function takeUsers(step: DataStep, users: readonly User[]): void {
  const held = byId(step.get('USERS', {}) ?? [])
  const news = users.filter(user => !isEqual(user, held.get(user.id)) && !isOutdated(user, held.get(user.id)))
  const [changed, added] = partition(news, ({ id }) => held.has(id))
  const areMany = added.length > maxAlone
  if (areMany) step.set('USERS', {}, [...held.values(), ...added])
  for (const user of areMany ? changed : news) step.set('USER', { id: user.id }, user)
}

export function keepUsers(step: DataStep, isKept: (id: number) => boolean): void {
  const held = step.get('USERS', {}) ?? []
  const kept = held.filter(({ id }) => isKept(id))
  if (kept.length < held.length) step.set('USERS', {}, kept)
}

export function takeGroup(step: DataStep, group: Group): void {
  const identifiers = { id: group.id }
  const held = step.get('GROUP', identifiers)
  if (!isEqual(group, held) && !isOutdated(group, held))
    step.set('GROUP', identifiers, group.deprecated_at ? null : group)
}

export function takeRecipients(step: DataStep, { users, groups }: Partial<Recipients>): void {
  takeUsers(step, users ?? [])
  for (const group of groups ?? []) takeGroup(step, group)
}

/** Whose accesses are meant. */
export type Holder = { listId: number } | { workspaceId: number } | { organizationId: number }
const resourceOf = (holder: Holder) =>
  'listId' in holder
    ? 'ACCESSES_PER_LIST'
    : 'workspaceId' in holder
      ? 'ACCESSES_PER_WORKSPACE'
      : 'ACCESSES_PER_ORGANIZATION'

export const findAccesses = (data: Data, holder: Holder): readonly Access[] | undefined =>
  data.get(resourceOf(holder), holder as never)
export const setAccesses = (step: DataStep, holder: Holder, accesses: readonly Access[]): void =>
  step.set(resourceOf(holder), holder as never, accesses)

export function takeAccesses(step: DataStep, holder: Holder, { accesses, ...recipients }: Accesses): void {
  takeRecipients(step, recipients)
  // Every group has an access to its organization: those that have none are gone.
  if ('organizationId' in holder)
    for (const { id, organizationId } of step.get('GROUPS', {}) ?? [])
      if (organizationId === holder.organizationId && !accesses.some(({ groupId }) => groupId === id))
        step.set('GROUP', { id }, null)
  const held = findAccesses(step, holder)
  setAccesses(step, holder, held && isEqual(held, accesses) ? held : accesses)
}

/** In the server's order; what has no id yet comes last. */
export function withAccess(accesses: readonly Access[], access: Access): readonly Access[] {
  const held = accesses.find(({ uuid }) => uuid === access.uuid)
  if (isEqual(held, access) || isOutdated(access, held)) return accesses
  const others = accesses.filter(each => each !== held)
  return access.deprecated_at
    ? others
    : [...others, access].sort((a, b) => (a.id ?? Number.MAX_VALUE) - (b.id ?? Number.MAX_VALUE))
}

/** Where the others are not held, it is not kept either: alone it would be taken for all of them. */
export function takeAccess(
  step: DataStep,
  holder: Holder,
  { access, ...recipients }: { access: Access } & Partial<Recipients>,
): void {
  takeRecipients(step, recipients)
  const held = findAccesses(step, holder)
  if (held) setAccesses(step, holder, withAccess(held, access))
}

/** The person's own there, else that in the nearest workspace around it, unless it keeps to its own members. */
export function findWorkspaceAccess(data: Data, workspaceId: number): OwnAccess | undefined {
  const passed = new Set([workspaceId])
  for (const id of passed) {
    const own = data.get('ACCESS', { resourceType: 'Workspace', resourceId: id })
    if (own) return own
    const workspace = data.get('WORKSPACE', { id })
    if (workspace?.visibility === resourceVisibilityTypes.INCLUDE_PARENT_ACCESSES && workspace.parentWorkspaceId)
      passed.add(workspace.parentWorkspaceId)
  }
  return undefined
}
