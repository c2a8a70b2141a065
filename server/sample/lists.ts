/** Makes a list of the sample with its fields, and gives the names under which entries hold their values. */
import type { PayloadOf } from '#contract/define'
import type { ListEntry, NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { dayLength } from '#shared/dates/zones'
import { elementcategoriesByName, type FieldTypeName, type ValueKey } from '#shared/elements/element-categories'
import type { ExpressionNode } from '#shared/expressions/nodes'
import { createUUID } from '#shared/utils/random'
import { readElements } from '../elements/elements'
import type { Act, Database } from '../runtime'
import type { TextKey, Translate } from '../texts'

export interface SampleListContext {
  act: Act
  now: string
  database: Database
  translate: Translate
}

/** Settings of numbers. */
export const euros = { format: { name: 'currency' }, currencyFormat: { code: 'EUR' } }

export class SampleList {
  readonly listId: number
  readonly #making: SampleListContext
  readonly #fields = new Map<string, ListElement>()

  constructor(making: SampleListContext, payload: PayloadOf<'CREATE_LIST'>) {
    this.#making = making
    this.listId = making.act('CREATE_LIST', {}, payload).id
    for (const element of readElements(making.database, this.listId))
      this.#fields.set(element.resourceRole ?? '', element)
  }

  field(name: string): ListElement {
    return this.#fields.get(name) as ListElement
  }

  /** With a formula its values are worked out. */
  add(key: string, name: TextKey, type: FieldTypeName, elementData?: object, formula?: ExpressionNode): void {
    const identifiers = { listId: this.listId, uuid: createUUID() }
    const payload = {
      name: this.#making.translate(name),
      elementcategory: elementcategoriesByName[type].id,
      elementData,
      ...(key === 'workload' && { resourceRole: key }),
      ...(formula && { formulaData: { expression: formula } }),
    }
    this.#fields.set(key, this.#making.act('CREATE_LIST_ELEMENT', identifiers, payload))
  }
  change(key: string, payload: PayloadOf<'UPDATE_LIST_ELEMENT'>): void {
    this.#fields.set(
      key,
      this.#making.act('UPDATE_LIST_ELEMENT', { listId: this.listId, uuid: this.field(key).uuid }, payload),
    )
  }
  /** Behind all others. */
  moveToEnd(...keys: string[]): void {
    for (const key of keys) {
      const last = readElements(this.#making.database, this.listId).at(-1)
      this.#making.act(
        'SORT_LIST_ELEMENT',
        { listId: this.listId },
        { toSortId: this.field(key).id, beforeAnchorId: last?.id as number },
      )
    }
  }

  /** The ids of a field's categories, in their order. */
  categories(key: string): number[] {
    return this.field(key).elementData?.predefinedCategories?.flatMap(({ id }) => id ?? []) ?? []
  }

  /** Somebody wrote all of it down a month ago. */
  fill(entries: readonly NewEntry[]): readonly ListEntry[] {
    const created_at = new Date(Date.parse(this.#making.now) - 30 * dayLength).toISOString()
    const payload = { entries: entries.map(entry => ({ ...entry, created_at })) }
    return this.#making.act('CREATE_LIST_ENTRIES_BULK', { listId: this.listId }, payload)
  }

  /** `values({ title: { text: 'Milk' } })` */
  values(given: { readonly [field: string]: { readonly [Key in ValueKey]?: unknown } }): NewEntry {
    const named = Object.entries(given).flatMap(([key, values]) =>
      Object.entries(values).map(([name, value]) => [`${this.field(key).uuid}_${name}`, value]),
    )
    return Object.fromEntries(named.filter(([, value]) => value !== undefined)) as NewEntry
  }
}
