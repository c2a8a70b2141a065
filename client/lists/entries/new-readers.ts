import { findOut, joinNames, joinSentences, type Scope, text } from '#client/core'
import { faceOf } from '#client/ui'
import type { UserWithAccess } from '#contract/accesses'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { textEllipsis } from '#shared/formats/entries'
import { findRole } from '#shared/people/roles'

const maxNames = 4
export const namePeople = (people: readonly User[]): string => {
  const names = people.map(person => faceOf(person).name)
  return joinNames(names.length > maxNames ? [...names.slice(0, maxNames - 1), textEllipsis] : names)
}

/**
 * The members of one list who can't open the other. Empty: nobody, or whoever asks may not see who is in them. Undefined:
 * it can't be found out now. `reads`: of those who are shown only some entries, not everybody finds these.
 */
export async function nameReadersOfOne(
  scope: Scope,
  list: List,
  other: List,
  reads: (person: UserWithAccess) => boolean = () => true,
): Promise<string | undefined> {
  const { listUsers } = scope.service('TavrikStore')
  const load = ({ id }: List) => findOut(listUsers({ listId: id }).load({ includeParentAccesses: true }), [])
  const [readers, others] = await Promise.all([load(list), load(other)])
  if (!readers || !others) return undefined
  const known = new Set(others.map(({ id }) => id))
  return known.size ? namePeople(readers.filter(person => !known.has(person.id) && reads(person))) : ''
}

const isReadByPublic = ({ publicAccess }: List): boolean =>
  findRole(publicAccess?.roleId)?.permissions.includes('getListEntries') === true

/** Names those who will read the entries only there, with all that colleagues have said about them. */
export async function explainNewReaders(
  scope: Scope,
  entries: readonly ListEntry[],
  source: List,
  target: List,
): Promise<string> {
  const names = await nameReadersOfOne(scope, target, source)
  const hasComments = entries.some(entry => entry.comment_count)
  return joinSentences([
    names === undefined && text('MOVE_ENTRIES.READERS_UNKNOWN', { list: target.name }),
    names && text(`MOVE_ENTRIES.${hasComments ? 'COMMENTS_GO_ALONG' : 'NEW_READERS'}`, { names, list: target.name }),
    isReadByPublic(target) && !isReadByPublic(source) && text('MOVE_ENTRIES.READ_BY_PUBLIC', { list: target.name }),
  ])
}

/** The originals stay in the archive: whoever takes them back from a client hears that she still finds them there. */
export async function explainFormerReaders(
  scope: Scope,
  listEntries: readonly ListEntry[],
  listElements: readonly ListElement[],
  source: List,
  target: List,
): Promise<string> {
  const { applyFilterSync } = scope.service('TavrikStore').entries({ listId: source.id })
  const names = await nameReadersOfOne(scope, source, target, ({ access, ...currentUser }) => {
    const filter = access?.entryRestrictions?.filter
    return !filter || applyFilterSync({ listEntries, filter, listElements, currentUser }).length > 0
  })
  if (names === undefined) return text('MOVE_ENTRIES.READERS_UNKNOWN', { list: source.name })
  return names && text('MOVE_ENTRIES.STILL_READ', { names, list: target.name })
}
