import { TavrikError } from '#shared/errors'
import { handOverOwnership } from '../accesses/accesses'
import { knowsUser } from '../accesses/collaborators'
import type { Change } from '../action'
import { findUserIds, type Place, requireRightOrManagement, type Writing } from './rights'

/** To somebody who is there already, or with whom the caller works elsewhere. The former owner stays as an administrator. */
export function handOver(writing: Writing, place: Place, userId: number): Change[] {
  const permission = place.resourceType === 'List' ? 'transferOwnershipOfList' : 'transferOwnershipOfWorkspace'
  requireRightOrManagement(writing, place, permission, 'transferOwnershipOfOrganizationResource')
  if (!findUserIds(writing.database, place).includes(userId) && !knowsUser(writing, userId)) throw new TavrikError('NOT_FOUND', 'There is no such person')
  return handOverOwnership(writing, place, userId)
}
