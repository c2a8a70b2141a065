/** `PreparedAccessesService`: gives access to a list or workspace that has just been made, to those who were chosen before. */
import { joinNames, type Needs, text } from '#client/core'
import type { PreparedAccess } from '#contract/accesses'
import { type ListOrWorkspace, openSharedPlace } from '../members/shared-place'

export interface PreparedAccessesService {
  /** Never fails: the list or workspace is there, and whoever could not be added is named. */
  createAccesses(place: ListOrWorkspace, prepared: readonly PreparedAccess[]): Promise<void>
}

declare module '#client/core' {
  interface Services {
    PreparedAccessesService: PreparedAccessesService
  }
}

export const makePreparedAccessesService = ({
  PageScope,
  ToastService,
}: Needs<'PageScope' | 'ToastService'>): PreparedAccessesService => ({
  async createAccesses(given, prepared) {
    const scope = PageScope.child('prepared accesses')
    const place = openSharedPlace(scope, given)
    const missing: string[] = []
    // One after the other: of many mails at once the server may refuse some.
    for (const { user, invite } of prepared) {
      try {
        if (user) await place.addUser(user)
        else if (invite) await place.invite({ inviteToOrganization: false, ...invite })
      } catch (error) {
        console.error('Somebody was not added', error)
        missing.push(user?.fullname ?? invite?.name ?? '')
      }
    }
    scope.end()
    if (missing.length)
      ToastService.error(text('SHARING.NOT_ADDED', { names: joinNames(missing) }), {
        message: text('SHARING.ADD_THEM_LATER'),
      })
  },
})
