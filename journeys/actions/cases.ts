/**
 * Every action of the contract has a case, in a file `<area>.cases.ts` beside `<area>.test.ts`, which says
 * `testActions(cases)`.
 * From one case follow: refused and dropped; sent with every request arriving twice; heard of on a second device and
 * found by a new one; undone and redone; made offline and sent after a restart; and asked for by each of the roles, on
 * both roads.
 */
import type { ActionName, IdentifiersOf, PayloadOf } from '#contract/define'
import type { Device } from './device'
import type { ActionRole, ActionWorld } from './world'

export interface PreparedAction<Name extends ActionName> {
  identifiers: IdentifiersOf<Name>
  payload: PayloadOf<Name>
  /**
   * What the owner sees of the change, on any of her devices. It differs before and after, and is the same whether the
   * change is only shown or has come back: so no ids and times. For an action that works offline it needs no
   * connection.
   */
  look(device: Device): unknown
}

export interface Case<Name extends ActionName = ActionName> {
  /** Makes on the server what the action needs, as the owner. No device is there yet. */
  prepare(world: ActionWorld): PreparedAction<Name> | Promise<PreparedAction<Name>>
  /**
   * Who gets it done. For all others the server changes nothing. What the owner has prepared is hers: who may change
   * it?
   */
  allowed: readonly ActionRole[]
  /** 'shown': at once, and sent later. 'refused': it needs the server's answer. */
  offline: 'shown' | 'refused'
  canBeUndone: boolean
  /** Where other devices hear nothing of it until they ask. */
  isUntold?: true
  /** It answers with a secret, so that a repeat is carried out again. */
  isRepeated?: true
  /** After it the owner is no more: no device of hers is let in, and a repeat is refused. */
  isLast?: true
}

export type Cases = { [Name in ActionName]?: Case<Name> }
export const defineCases = (cases: Cases): Cases => cases

/** The usual answers to "who may?". */
export const owner: readonly ActionRole[] = ['owner']
export const admins: readonly ActionRole[] = [...owner, 'admin']
export const members: readonly ActionRole[] = [...admins, 'member']
/** All whose role on the list is that of a member, the restricted ones too. */
export const listMembers: readonly ActionRole[] = [...members, 'twoFields', 'ownEntries']
export const signedIn: readonly ActionRole[] = [...listMembers, 'commentOnly', 'readOnly', 'stranger']
