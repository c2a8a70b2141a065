/**
 * What is said beside the people whom an "@" offers: those who don't see what a comment is about are told nothing of it.
 * The server decides; this only tells who writes.
 */
import { peek, type Scope, text } from '#client/core'
import type { Access } from '#contract/accesses'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import type { User } from '#contract/users'
import { listVisibilityTypes } from '#shared/constants/data-model/access'
import { isFilterEmpty } from '#shared/filters/filter-tree'
import { findRole } from '#shared/people/roles'
import type { ComposerState } from './composer-state'

type Mentionable = User & { access?: Access }

/** What `access` opens of the list: nothing where only the folder around it is shared, and that does not reach so far. */
const opensList = ({ visibility }: List, { resourceType, roleId }: Access): boolean =>
  (resourceType === 'List' || visibility === listVisibilityTypes.LIST_AND_WORKSPACE_MEMBERS) &&
  findRole(roleId)?.permissions.includes('getListActivities') === true

async function compileSight(scope: Scope, { listId }: ListEntry) {
  const [elements, { compileFilter }] = await Promise.all([
    scope.service('TavrikStore').elements({ listId }).load(),
    import('#shared/filters/filter-entries'),
  ])
  const listElementsByUuid = Object.fromEntries(elements.map(element => [element.uuid, element]))
  return (entry: ListEntry, person: User, { entryRestrictions }: Access) =>
    compileFilter(entryRestrictions?.filter, { listElementsByUuid, currentUser: person, userTagAssignments: [] })(entry)
}

/** By the ids of the people. Nothing is said of those who see it. */
export async function findRemarks(
  scope: Scope,
  { list$, listEntry$ }: Pick<ComposerState, 'list$' | 'listEntry$'>,
  people: readonly Mentionable[],
): Promise<ReadonlyMap<number, string>> {
  const list = peek(list$)
  const entry = peek(listEntry$)
  if (!list) return new Map()
  const writerId = scope.service('AuthenticationService').getCurrentUserId()
  const isNarrowed = entry && people.some(({ access }) => access?.entryRestrictions)
  const sees = isNarrowed ? await compileSight(scope, entry) : undefined
  const remarkOn = (person: Mentionable): string | undefined => {
    const { access } = person
    // Whoever writes there sees it.
    if (!access || person.id === writerId) return undefined
    if (!opensList(list, access)) return text('COMPOSER.CAN_NOT_SEE')
    if (!entry || !sees || !access.entryRestrictions) return undefined
    // Which entries these are is told to those only who share the list.
    if (isFilterEmpty(access.entryRestrictions.filter)) return text('ENTRY_RESTRICTIONS')
    return sees(entry, person, access) ? undefined : text('COMPOSER.CAN_NOT_SEE')
  }
  return new Map(
    people.flatMap(person => {
      const remark = remarkOn(person)
      return remark ? [[person.id, remark] as const] : []
    }),
  )
}
