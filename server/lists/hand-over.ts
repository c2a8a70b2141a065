import { neededRights } from '#contract/rights'
import { TavrikError } from '#shared/errors/errors'
import { handOverOwnership } from '../accesses/accesses'
import { knowsUser } from '../accesses/collaborators'
import { checkAdmission } from '../accesses/sharing'
import type { ResourceChange } from '../action'
import { type AccessTarget, findUserIds, requireRightOrManagement, type WriteContext } from '../rights/rights'

/**
 * To somebody who is there already, or with whom the caller works elsewhere. The former owner stays as an
 * administrator.
 */
export function handOver(writing: WriteContext, place: AccessTarget, userId: number): ResourceChange[] {
  const permission =
    place.resourceType === 'List' ? neededRights.TRANSFER_LIST_OWNERSHIP : neededRights.TRANSFER_WORKSPACE_OWNERSHIP
  requireRightOrManagement(writing, place, permission, 'transferOwnershipOfOrganizationResource')
  if (!findUserIds(writing.database, place).includes(userId)) {
    if (!knowsUser(writing, userId)) throw new TavrikError('NOT_FOUND', 'There is no such person')
    checkAdmission(writing.database, place, userId)
  }
  return handOverOwnership(writing, place, userId)
}
