import type { Needs } from '#client/core'
import { TavrikError } from '#shared/errors/errors'

type Store = Pick<Needs<'TavrikStore'>['TavrikStore'], 'createOrganizationUser' | 'organization'>

/**
 * Makes accounts that an organization manages. Where the answer got lost, the next attempt goes on with the account that
 * is there: the server makes none twice, and its person would be left without a place.
 */
export function accountMaker(store: Store, organizationId: number) {
  const unanswered = new Set<string>()
  const findMember = async (email: string) =>
    (await store.organization({ id: organizationId }).loadResources()).users.find(({ emails }) =>
      emails.some(each => each.email.toLowerCase() === email.toLowerCase()),
    )

  return async ({ name, email }: { name: string; email: string }): Promise<{ id: number; uuid: string }> => {
    try {
      return await store.createOrganizationUser({ organizationId, name, email })
    } catch (error) {
      const { key } = TavrikError.from(error)
      if (key === 'NOT_AVAILABLE_OFFLINE' || key === 'TIMEOUT') unanswered.add(email)
      const made = key === 'RESOURCE_ALREADY_EXISTS' && unanswered.has(email) ? await findMember(email) : undefined
      if (made) return made
      throw error
    }
  }
}
