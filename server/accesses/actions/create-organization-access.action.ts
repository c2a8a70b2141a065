/*
 * Makes a person a member of an organization, once the caller's right is checked and it is clear
 * that the person has no access there yet.
 */
import { neededRights } from '#contract/rights'
import { TavrikError } from '#shared/errors/errors'
import { addMember } from '../../organizations/members'
import { requireRight } from '../../rights/rights'
import { getAccount } from '../persons'
import { findAccessOf } from '../records'
import { defineAccessAction } from '../sharing'

export default defineAccessAction('CREATE_ORGANIZATION_ACCESS', (call, place, { userId, ...access }) => {
  requireRight(call, place, neededRights.CREATE_ORGANIZATION_ACCESS)
  if (findAccessOf(call.database, place, userId)) throw new TavrikError('RESOURCE_ALREADY_EXISTS')
  // getAccount throws NOT_FOUND before addMember is called if the person is unknown or deleted.
  return addMember(call, place.resourceId, getAccount(call.database, userId).id, {
    uuid: access.uuid,
    roleId: access.roleId,
  })
})
