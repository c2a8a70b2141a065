/**
 * What somebody has stored and others rely on, when their account ends or is taken out of its organization: it goes on in
 * the name of that organization's owner.
 */

import type { ResourceChange } from '../action'
import { findRulesLeft } from '../automations/automations'
import { findFieldsLeft } from '../elements/formulas'
import { findMailsLeft } from '../forms/mails-by'
import type { WriteContext } from '../rights/rights'
import type { Database } from '../runtime'
import { ownerOf } from './records'

/** To be asked before their rights end, and its answer when all that they owned has passed on. */
export function findLeftRunning(
  database: Database,
  userId: number,
  managedBy?: number,
): (writing: Pick<WriteContext, 'now'>) => ResourceChange[] {
  const left = [findRulesLeft, findFieldsLeft, findMailsLeft]
    .flatMap(find => find(database, userId))
    .filter(({ organizationId }) => managedBy === undefined || organizationId === managedBy)
  return ({ now }) =>
    left.flatMap(({ organizationId, pass }) => {
      const heirId = ownerOf(database, organizationId)
      return heirId === undefined || heirId === userId ? [] : pass(heirId, now)
    })
}
