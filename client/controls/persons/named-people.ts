import { uniq } from 'es-toolkit'
import type { Services } from '#client/core'
import { type FindPeople, makePeopleFinder } from '#shared/exchange/people'
import { isEmailAddress } from '#shared/text/email-address'

const maxPeople = 1000
/** Each is asked for by itself. */
const maxAddresses = 50

/** Mail programs put semicolons between people, and spreadsheets line ends. */
const splitPeople = (cell: string): string[] => cell.trim().split(/\s*[,;\n、，；]\s*/)

/**
 * Finds those people of the list whom cells from elsewhere name, by their names or mail addresses. Addresses are known to the
 * server only, so it needs the cells beforehand.
 */
export async function loadPeopleFinder(
  { listUsers, users }: Services['TavrikStore'],
  listId: number,
  cells: readonly string[],
): Promise<FindPeople> {
  const { users: members } = await listUsers({ listId }).search({ query: '', limit: maxPeople })
  const findMember = async (address: string) => {
    const [person, ...others] = await users().search({ query: address, includeSelf: true })
    const isMember = !others.length && members.some(({ id }) => id === person?.id)
    return person && isMember ? [{ id: person.id, fullname: address }] : []
  }
  const addresses = uniq(cells.flatMap(splitPeople).filter(isEmailAddress)).slice(0, maxAddresses)
  const found = await Promise.all(addresses.map(address => findMember(address).catch(() => [])))
  return makePeopleFinder([...members, ...found.flat()])
}
