/** A list on a running server that is shown as a board: entries at random in its columns and sections. */
import { chunk } from 'es-toolkit'
import type { NewEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { createUUID, makeRandom } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { accounts } from '../server/accounts'
import { readElements } from '../server/elements/elements'
import type { Runtime } from '../server/runtime'
import { entries as manyEntries } from './entries'

export interface MeasuredBoard {
  list: List
  /** Below the app's own. */
  address: string
  x: ListElement
  y: ListElement | undefined
  number: ListElement
  title: ListElement
  uuids: string[]
}

export const idsOf = ({ elementData }: ListElement): number[] =>
  elementData?.predefinedCategories?.flatMap(({ id }) => id ?? []) ?? []

/** Everybody with one of these tokens may change it. Its heads show the sums of a number field. */
export async function makeBoard(
  runtime: Runtime,
  tokens: readonly string[],
  { columns, sections = 0, count }: { columns: number; sections?: number; count: number },
): Promise<MeasuredBoard> {
  const [owner, ...others] = tokens.map(token => accounts(runtime).findCaller(token)?.user)
  const act = runtime.actAs({ user: owner })
  const { id: workspaceId } = await act('CREATE_WORKSPACE', {}, { name: 'Boards' })
  const given = { name: `${columns} by ${sections}`, resourceType: 'database', workspaceId: workspaceId as number }
  const list = (await act('CREATE_LIST', {}, given)) as List
  const listId = list.id
  for (const user of others)
    await act(
      'CREATE_WORKSPACE_ACCESS',
      { workspaceId: workspaceId as number },
      { uuid: createUUID(), userUUID: user?.uuid, roleId: 'workspaceAdmin' },
    )
  const add = async (name: string, type: FieldTypeName, size = 0) => {
    const predefinedCategories = Array.from({ length: size }, (_, index) => ({
      name: `${name} ${index + 1}`,
      colorHex: '#0091ff',
    }))
    const field = {
      name,
      elementcategory: elementcategoriesByName[type].id,
      ...(size && { elementData: { predefinedCategories } }),
    }
    return (await act('CREATE_LIST_ELEMENT', { listId, uuid: createUUID() }, field)) as unknown as ListElement
  }
  const x = await add('Stage', 'Categories', columns)
  const y = sections ? await add('Team', 'Categories', sections) : undefined
  const number = await add('Budget', 'Number')
  const title = readElements(runtime.database, listId).find(({ isPrimary }) => isPrimary) as ListElement
  const { pick } = makeRandom(2)
  const entries = manyEntries(count).map(
    (entry): NewEntry => ({
      uuid: entry.id,
      ...toValue(`${title.uuid}_text`, entry.title),
      ...toValue(`${number.uuid}_number`, Math.round(entry.number)),
      ...toValue(`${x.uuid}_categories`, [pick(idsOf(x))]),
      ...(y && toValue(`${y.uuid}_categories`, [pick(idsOf(y))])),
    }),
  )
  for (const some of chunk(entries, 10_000)) await act('CREATE_LIST_ENTRIES_BULK', { listId }, { entries: some })
  const settings = { sortByX: x.shortId, sortByY: y?.shortId ?? null, aggregateBy: number.shortId }
  const view = await act(
    'CREATE_LIST_VIEW',
    { listId, uuid: createUUID() },
    { name: 'Board', type: viewTypes.KANBAN, isPublic: true, settings },
  )
  const { shortId } = view as { shortId?: string }
  const uuids = entries.map(({ uuid }) => uuid as string)
  return { list, address: `/c/${list.shortId}/list?v=${shortId}`, x, y, number, title, uuids }
}
