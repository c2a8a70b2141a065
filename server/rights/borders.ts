/**
 * Organizations that are closed to somebody although they are a member there, or were given a list in it:
 * - from a network address that its list does not name;
 * - to an account that another organization made, until the owner of its address has agreed by mail. Everybody can name an
 *   address, so what outsiders share with it may be meant for somebody else;
 * - to an account that was deactivated: that one reaches nothing at all.
 *
 * What is public stays open, as it is to any visitor. What the server does by itself comes from no address.
 */
import { BlockList, isIP } from 'node:net'
import { findAccessOf } from '../accesses/records'
import { remembered } from '../core/remembered'
import type { Caller, Database } from '../runtime'

declare module '../runtime' {
  interface Caller {
    /** The network address behind a request or a socket. */
    address?: string
  }
}

/** "10.0.0.0/8", "2001:db8::1". Undefined if it is neither an address nor a range. */
function parseRange(text: string): { address: string; family: 'ipv4' | 'ipv6'; prefix: number } | undefined {
  const [address = '', length, ...rest] = text.split('/')
  const version = isIP(address)
  const longest = version === 4 ? 32 : 128
  const prefix = length === undefined ? longest : /^\d{1,3}$/.test(length) ? Number(length) : Number.NaN
  if (!version || rest.length || !(prefix <= longest)) return undefined
  return { address: withoutZone(address), family: version === 4 ? 'ipv4' : 'ipv6', prefix }
}
const withoutZone = (address: string) => address.split('%')[0] as string

export const isAddressRange = (text: string): boolean => parseRange(text) !== undefined

/** An address of IPv4 may come written as one of IPv6, and then counts as the same. */
export function admits(addresses: readonly string[], address: string): boolean {
  const list = new BlockList()
  for (const text of addresses) {
    const range = parseRange(text)
    if (range) list.addSubnet(range.address, range.prefix, range.family)
  }
  return holds(list, address)
}
function holds(list: BlockList, address: string): boolean {
  const plain = withoutZone(address).replace(/^::ffff:(?=\d+\.)/i, '')
  const version = isIP(plain)
  return version !== 0 && list.check(plain, version === 4 ? 'ipv4' : 'ipv6')
}

/** For each address once: a list may hold a thousand ranges. */
const findBarredIds = remembered(['organizations'], (database, address: string): number[] => {
  // Few organizations restrict addresses at all.
  const rows = database
    .prepare(
      `SELECT id, settings ->> '$.ipAddressRestrictions' AS rules FROM organizations
       WHERE json_array_length(settings, '$.ipAddressRestrictions') > 0`,
    )
    .all() as { id: number; rules: string }[]
  const addressesOf = (rules: string) =>
    (JSON.parse(rules) as { addresses?: string[] }[]).flatMap(({ addresses = [] }) => addresses)
  return rows.filter(({ rules }) => !admits(addressesOf(rules), address)).map(({ id }) => id)
})

const findClaim = remembered(['accountClaims', 'users'], (database, userId: number) => ({
  organizationId: (
    database
      .prepare(
        'SELECT organizationId FROM accountClaims JOIN users USING (organizationId) WHERE userId = users.id AND userId = ?',
      )
      .get(userId) as { organizationId: number } | undefined
  )?.organizationId,
}))

/** Addresses change, and nobody else could let an organization in again: so its owner gets in on the server's own machine. */
const isOwnerAtHome = (database: Database, organizationId: number, userId: number, address: string) =>
  admits(['127.0.0.0/8', '::1'], address) &&
  findAccessOf(database, { resourceType: 'Organization', resourceId: organizationId }, userId)?.roleId ===
    'organizationOwner'

export interface Borders {
  isClosed(organizationId: number | null): boolean
  /** Because of the network address alone. */
  isBarred(organizationId: number | null): boolean
}

/** Answers for one caller. Asked with every right, so it looks up nothing where nothing is restricted. */
export function findBorders(database: Database, { user, sessionId, address }: Caller): Borders | undefined {
  if (!user) return undefined
  if (user.deactivated_at) return { isClosed: () => true, isBarred: () => false }
  const barred =
    address === undefined
      ? []
      : findBarredIds(database, address).filter(id => !isOwnerAtHome(database, id, user.id, address))
  // Whoever is invited and has not come yet is told of everything by mail, and comes in by that mail.
  const claimedBy = sessionId || user.registered_at ? findClaim(database, user.id).organizationId : undefined
  if (!barred.length && claimedBy === undefined) return undefined
  const isBarred = (organizationId: number | null) => organizationId !== null && barred.includes(organizationId)
  return {
    isBarred,
    isClosed: organizationId => isBarred(organizationId) || (claimedBy !== undefined && organizationId !== claimedBy),
  }
}
