import type { Services } from '#client/core'
import { ifRefused } from '#client/core'
import type { ListElement } from '#contract/lists'
import type { User } from '#contract/users'

const maxMembers = 1000
/** Each is asked for by itself. */
const maxFormerPeople = 50

/** Those who have left the list, and whom its entries still name in this field. */
export async function loadFormerPeople(
  store: Services['TavrikStore'],
  { listId, id: elementId }: Pick<ListElement, 'listId' | 'id'>,
): Promise<User[]> {
  const [groups, { users }] = await Promise.all([
    store.globalEntries().loadGroups({ sources: [{ listId, groupBy: [{ by: 'field', elementId }] }] }),
    store.listUsers({ listId }).search({ query: '', limit: maxMembers }),
  ])
  const members = new Set(users.map(({ id }) => id))
  const ids = (groups[listId] ?? []).flatMap(({ keys: [id] }) => (typeof id === 'number' && !members.has(id) ? id : []))
  const load = (id: number) => store.user({ id }).load().catch(ifRefused([]))
  return (await Promise.all(ids.slice(0, maxFormerPeople).map(load))).flat()
}
