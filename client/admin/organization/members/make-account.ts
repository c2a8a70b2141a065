import type { Needs } from '#client/core'
import type { Person } from '#contract/people'
import { createUUID } from '#shared/utils/random'

type Store = Pick<Needs<'TavrikStore'>['TavrikStore'], 'createOrganizationUser'>

/**
 * Makes accounts that an organization manages. Each has the same uuid at every attempt: where the answer got lost, the
 * next one goes on with the account that is there, and never with that of somebody who was a member before.
 */
export function accountMaker(store: Store, organizationId: number) {
  const uuids = new Map<string, string>()
  return ({ name, email }: { name: string; email: string }): Promise<Person> => {
    const uuid = uuids.get(email) ?? createUUID()
    uuids.set(email, uuid)
    return store.createOrganizationUser({ organizationId, name, email, uuid })
  }
}
