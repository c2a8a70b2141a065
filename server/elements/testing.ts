/** Expressions as the editors of formulas write them, and three lists whose formulas rest on each other. */
import type { ActionName } from '#contract/define'
import type { EntryValues } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import type { Random } from '#shared/utils/random'
import { changeEntries } from '../entries/step'
import type { Caller, Runtime } from '../runtime'
import { readElements } from './elements'

export const constant = (value: unknown) => ({ type: 'constant', value })
export const own = { type: 'formula-iteration-entry' }
export const each = { type: 'references-iteration-entry' }
export const held = ({ uuid }: Pick<ListElement, 'uuid'>, entryIdentifiers: object = own) => ({
  type: 'entry-element-value',
  entryIdentifiers,
  elementUUID: constant(uuid),
})
export const numberOf = (number: unknown) => ({ type: 'number-element-value', number })
export const textOf = (values: unknown[], textType = 'plain') => ({
  type: 'textfield-element-value',
  text: { type: 'template', values },
  textType: constant(textType),
})
export const add = (...addends: unknown[]) => ({ type: 'add-numbers', addends })
export const aggregate = (
  type: 'number' | 'categories',
  operator: string,
  references: ListElement,
  iteratee: Pick<ListElement, 'uuid'>,
  filter?: object,
) => ({
  type: `aggregate-entry-references-to-${type}`,
  operator: constant(operator),
  references: held(references),
  iteratee: held(iteratee, each),
  ...(filter && { filter: constant(filter) }),
})

/**
 * Orders have parts below them and name products, products name makers, and each is named back. One pair of formulas
 * runs in a circle wherever two entries name each other.
 */
export async function openLinkedLists(runtime: Runtime, caller: Caller, random: Random) {
  const act = runtime.actAs(caller)
  const { database } = runtime
  const { id: workspaceId } = await act('CREATE_WORKSPACE', {}, { name: 'Trade' })
  const makeList = async (name: string) =>
    await act('CREATE_LIST', {}, { name, resourceType: 'taskList', workspaceId: workspaceId })
  const orders = await makeList('Orders')
  const products = await makeList('Products')
  const makers = await makeList('Makers')
  const listIds = [orders, products, makers].map(({ id }) => id) as [number, number, number]
  const [ordersId, productsId, makersId] = listIds

  const fieldOf = (listId: number, isMeant: (element: ListElement) => boolean) =>
    readElements(database, listId).find(isMeant) as ListElement
  async function addField(listId: number, type: FieldTypeName, more: object = {}, uuid = random.uuid()) {
    const elementcategory = elementcategoriesByName[type].id
    await act('CREATE_LIST_ELEMENT', { listId, uuid }, { name: type, elementcategory, ...more })
    return fieldOf(listId, element => element.uuid === uuid)
  }
  const addFormula = (listId: number, number: unknown, uuid?: string) =>
    addField(listId, 'Number', { formulaData: { expression: numberOf(number) } }, uuid)
  const mirrorOf = (listId: number, { uuid }: ListElement) =>
    fieldOf(listId, ({ elementData }) => elementData?.mirrorElementUUID === uuid)

  const subentries =
    readElements(database, ordersId).find(
      ({ elementcategory }) => elementcategory === elementcategoriesByName.Subentries.id,
    ) ?? (await addField(ordersId, 'Subentries'))
  const product = await addField(ordersId, 'References', { elementData: { childListUUID: products.uuid } })
  const maker = await addField(productsId, 'References', { elementData: { childListUUID: makers.uuid } })
  const soldIn = mirrorOf(productsId, product)
  const makes = mirrorOf(makersId, maker)
  const hours = await addField(ordersId, 'Number')
  const stage = fieldOf(ordersId, ({ resourceRole }) => resourceRole === 'stage')
  const stages = stage.elementData?.predefinedCategories?.flatMap(({ id }) => id ?? []) ?? []
  const isOpen = {
    AND: { TERMS: [{ elementId: stage.id, modus: 'contains', filterCategories: stages.slice(-1), negated: true }] },
  }

  const total = random.uuid()
  const circle = random.uuid()
  await addFormula(ordersId, add(held(hours), aggregate('number', 'sum', subentries, { uuid: total }, isOpen)), total)
  const sold = await addFormula(productsId, aggregate('number', 'sum', soldIn, { uuid: total }))
  const twice = await addFormula(productsId, add(held(sold), held(sold)))
  await addFormula(makersId, aggregate('number', 'max', makes, twice))
  const back = await addFormula(productsId, add(held(sold), aggregate('number', 'sum', soldIn, { uuid: circle })))
  await addFormula(ordersId, add(held(hours), aggregate('number', 'sum', product, back)), circle)

  const lists = listIds.map(listId => ({ listId, uuids: [] as string[] })) as [Uuids, Uuids, Uuids]
  const some = ({ uuids }: Uuids, most: number) =>
    uuids.length ? [...new Set(Array.from({ length: random.below(most + 1) }, () => random.pick(uuids)))] : []
  const valuesOf = {
    [ordersId]: (): EntryValues => ({
      ...toValue(`${hours.uuid}_number`, random.below(10)),
      ...toValue(`${stage.uuid}_categories`, [random.pick(stages)]),
      ...(random.next() < 0.4 && toValue(`${product.uuid}_references`, some(lists[1], 2))),
      ...(random.next() < 0.2 && toValue(`${subentries.uuid}_references`, some(lists[0], 2))),
    }),
    [productsId]: () => toValue(`${maker.uuid}_references`, some(lists[2], 2)),
    [makersId]: () => toValue(`${makes.uuid}_references`, some(lists[1], 2)),
  }

  return {
    listIds,
    /** Something that a person could do. What can't be, such as a task below itself, is refused. */
    async change(): Promise<void> {
      const { listId, uuids } = random.pick([lists[0], ...lists])
      const values = (valuesOf[listId] as () => EntryValues)()
      const choice = random.next()
      const uuid = choice < 0.3 || !uuids.length ? undefined : random.pick(uuids)
      const run = (name: ActionName, payload: object = {}) =>
        act(name as 'UPDATE_LIST_ENTRY', { listId, uuid: uuid as string }, payload)
      try {
        if (uuid === undefined) {
          const created = random.uuid()
          await act('CREATE_LIST_ENTRY', { listId, uuid: created }, values)
          uuids.push(created)
        } else if (choice < 0.8) await run('UPDATE_LIST_ENTRY', values)
        else if (choice < 0.9) await run('DEPRECATE_LIST_ENTRY')
        else if (choice < 0.98) await run('RESTORE_LIST_ENTRY')
        else await run('DELETE_LIST_ENTRY')
      } catch {
        // Refused.
      }
    },
    /** Values that are others when all are worked out anew. */
    findMismatches: () =>
      changeEntries({ database, caller, now: new Date().toISOString() }, step => step.workOut(listIds)).changes,
  }
}
interface Uuids {
  listId: number
  uuids: string[]
}
