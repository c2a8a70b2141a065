/** What an export file of Wunderlist holds. */
import { groupBy } from 'es-toolkit'
import { text } from '#client/core'
import { createUUID } from '#shared/utils/random'
import type { ListGroup } from './choose-lists'
import type { WunderlistList } from './wunderlist-service'

/** Throws with a sentence for the user. */
export function readLists(json: string): WunderlistList[] {
  let lists: unknown
  try {
    lists = JSON.parse(json)
  } catch {
    throw new Error('Malformed data, must be valid json.')
  }
  if (!Array.isArray(lists)) throw new Error('Invalid data, must be an array of wunderlist lists.')
  return lists.flatMap(list => (typeof list === 'object' && list !== null ? { ...list, uuid: createUUID() } : []))
}

/** In the order of the file. Lists without a folder have one together. */
export function groupLists(lists: readonly WunderlistList[]): ListGroup[] {
  const toList = ({ id, title, directoryPath }: WunderlistList): ListGroup['lists'][number] =>
    directoryPath === 'inbox'
      ? { id: String(id), name: text('INBOX'), icon: 'mail' }
      : { id: String(id), name: title, icon: 'list' }
  return Object.entries(groupBy(lists, ({ folder }) => `/${folder?.directoryPath ?? 'default'}`)).map(
    ([path, ofOne]) => ({
      id: path.slice(1),
      name: ofOne[0]?.folder?.title ?? text('WUNDERLIST_IMPORT.DEFAULT_FOLDER'),
      lists: ofOne.map(toList),
    }),
  )
}

/** A task that does not say whether it is done goes with those that are. */
export const withoutCompleted = (list: WunderlistList): WunderlistList => ({
  ...list,
  tasks: (list.tasks ?? []).filter(({ completed }) => completed === false),
})
