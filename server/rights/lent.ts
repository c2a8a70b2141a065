/**
 * Whose rights stored things run with: those of whoever stored them, as they are now. Nobody inherits them, since nobody
 * else has agreed to show what they see. Only what an account leaves behind that ends goes on, so that a team notices
 * nothing when a colleague leaves: in the name of whoever owns the organization of these lists, and with the rights that
 * the account had there, which grow no more.
 */
import { pick } from 'es-toolkit'
import type { User } from '#contract/users'
import { readAccount } from '../accounts/people'
import type { ResourceChange } from '../action'
import { remembered } from '../core/remembered'
import type { Caller, Database } from '../runtime'
import { findOrganizationId, findRight, type LentRights, listTarget, type Right } from './rights'

/** What somebody may do now in these lists. Undefined where that is nothing, or they belong to several organizations. */
export function findLentRights(database: Database, userId: number, listIds: readonly number[]): LentRights | undefined {
  const places = listIds.map(listTarget)
  const [organizationId, ...others] = new Set(places.map(place => findOrganizationId(database, place)))
  if (organizationId === undefined || others.length) return undefined
  // Whoever was deactivated before has left the same things behind.
  const caller = { user: { id: userId } as User }
  const rights = places.map(place => findRight({ database, caller }, place, { evenIfArchived: true }))
  if (!rights.every((right): right is Right => right !== undefined)) return undefined
  const lists = rights.map((right, index) => [
    listIds[index],
    pick(right, ['roleId', 'elementRestrictions', 'entryRestrictions']),
  ])
  return { organizationId, lists: Object.fromEntries(lists) }
}

/** Something that somebody has stored, and others rely on. */
export interface LeftRunning {
  organizationId: number
  /** From now on it is the heir's. */
  pass(heirId: number, now: string): ResourceChange
}

type Kind = 'automationId' | 'elementId'
const rememberLent = (kind: Kind) =>
  remembered(['lentRights'], (database, id: number): { lent: LentRights | undefined } => {
    const row = database.prepare(`SELECT rights FROM lentRights WHERE ${kind} = ?`).get(id) as
      | { rights: string }
      | undefined
    return { lent: row && (JSON.parse(row.rights) as LentRights) }
  })
const findLent = { automationId: rememberLent('automationId'), elementId: rememberLent('elementId') }
export const readLent = (database: Database, kind: Kind, id: number): LentRights | undefined =>
  findLent[kind](database, id).lent

/** Apart from the record: a restriction names what others may not see. */
export const keepLent = (database: Database, kind: Kind, id: number, lent: LentRights): void =>
  void database
    .prepare(`INSERT OR REPLACE INTO lentRights (${kind}, rights) VALUES (?, ?)`)
    .run(id, JSON.stringify(lent))
/** Somebody goes on with their own. */
export const endLent = (database: Database, kind: Kind, id: number): void =>
  void database.prepare(`DELETE FROM lentRights WHERE ${kind} = ?`).run(id)

/** Who acts where something runs that this person has stored. */
export function actingFor(database: Database, userId: number | null | undefined, kind: Kind, id: number): Caller {
  const user = userId ? readAccount(database, userId) : undefined
  const lent = readLent(database, kind, id)
  return { ...(user && { user }), ...(lent && { lent }) }
}
