/** Somebody was given a role, or lost one. */
import type { CreatedAccess } from '#contract/accesses'
import { TavrikError } from '#shared/errors/errors'
import { defineSocketHandlers } from '../interfaces'
import { whenAccessesAreLoaded } from '../loaders/access-loads'
import { findAccesses, takeAccess, takeAccesses, takeRecipients } from '../storage/people'
import { askForAccesses } from '../transport/accesses'
import { inBackground } from './in-background'

export default defineSocketHandlers(({ inMemoryDb, tavrikFetch, command }) => {
  const isSignedIn = () => Boolean(inMemoryDb.getData().get('CURRENT_USER', {}))

  /** A list that nobody has opened is changed on the device alone. */
  async function follow(
    holder: { listId: number } | { workspaceId: number },
    { access, ...recipients }: CreatedAccess,
  ): Promise<void> {
    // The recipients go in by a step of their own before the access, so that the access is not
    // there ahead of them.
    await inMemoryDb.update(step => takeRecipients(step, recipients))
    // Only a list that is not available offline takes the plain update; workspaces and the other
    // lists go through updateCopy.
    if ('listId' in holder && !inMemoryDb.isListAvailableOffline(holder))
      await inMemoryDb.update(step => takeAccess(step, holder, { access }))
    else await inMemoryDb.updateCopy(holder, [], step => takeAccess(step, holder, { access }))
  }

  /** Only where somebody has looked at them. */
  async function refreshMembers(holder: { organizationId: number }): Promise<void> {
    // Accesses that are still being loaded are waited for, or the check below could miss them and
    // skip the refresh.
    await whenAccessesAreLoaded(inMemoryDb, holder)
    if (!findAccesses(inMemoryDb.getData(), holder)) return
    // NOT_FOUND counts as an answer with nobody in it, which is then taken like any other. Other
    // errors are thrown on, and the held accesses stay as they are.
    const answer = await askForAccesses(tavrikFetch, holder).catch(error => {
      if (TavrikError.from(error).key !== 'NOT_FOUND') throw error
      return { accesses: [], users: [], groups: [] }
    })
    // Looked up again within the step, since the accesses may have gone while the answer was under
    // way.
    await inMemoryDb.update(step => findAccesses(step, holder) && takeAccesses(step, holder, answer))
  }

  // The two sync handlers start nothing while their condition fails: accesses need a token, an
  // organization needs a current user. For an organization, both the person's own organizations
  // and its held members are refreshed, side by side.
  return {
    // Whoever has only the password of a list has an access too.
    'socket::sync::accesses': () =>
      inMemoryDb.getData().get('ACCESS_TOKEN', {}) && inBackground(() => command('syncAccesses', {})),
    'socket::push::list-accesses': ({ listIdentifier: listId, data }) => inBackground(() => follow({ listId }, data)),
    'socket::push::workspace-accesses': ({ workspaceIdentifier: workspaceId, data }) =>
      inBackground(() => follow({ workspaceId }, data)),
    'socket::sync::organization': ({ organizationId }) =>
      isSignedIn() &&
      inBackground(() => Promise.all([command('syncOrganizations', undefined), refreshMembers({ organizationId })])),
  }
})
