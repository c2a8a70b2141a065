/*
 * Builds the accessor area for the fields of a list, one field, and the order of its categories.
 * Each method first fixes the identifiers, then returns loaders, actions and a subscription that
 * share them. Changes of a single field are told through its list, so its subscription follows the
 * whole list and picks out the one record.
 */
import { pick } from 'es-toolkit'
import type { IdentifiersFor, PayloadOf } from '#contract/define'
import { elementKeys } from '#contract/elements'
import type { CategorySortOrder, ListElement } from '#contract/lists'
import { createUUID } from '#shared/utils/random'
import type { Blocks, RecordChanges } from './building-blocks'
import { findRecord, oneOf } from './find-record'

const makeElementAccessors = ({ makeLoader, makeLoaders, makeSubscribe, makeActionBuilder }: Blocks) => ({
  elements({ listId }: IdentifiersFor<'LIST_ELEMENTS'>) {
    const identifiers = { listId }
    const load = makeLoader('load', 'LIST_ELEMENTS', identifiers, 'long')
    return {
      load,
      ...makeLoaders('LIST_ELEMENTS', identifiers, ['loadDeprecated']),
      /** The callback gets all fields of the list too, by `uuid` and in their order. */
      subscribe: makeSubscribe({
        resource: 'LIST_ELEMENTS',
        identifiers,
        // Changes name only some fields, so the whole list is loaded for the callback. The event
        // hub drops outdated loads before it tells its subscribers, and that order is what makes
        // this load fresh. `elements` and `elementsMap` come after the spread and win over changes
        // of the same name.
        async transform({ changes }) {
          const elements = await load()
          return {
            ...(changes as RecordChanges<ListElement>),
            elements,
            elementsMap: Object.fromEntries(elements.map(element => [element.uuid, element])) as Readonly<
              Record<string, ListElement>
            >,
          }
        },
      }),
      // The uuid becomes part of the address and is taken out of the payload. A caller who needs
      // to know it beforehand passes their own.
      create({ uuid = createUUID(), ...element }: PayloadOf<'CREATE_LIST_ELEMENT'> & { uuid?: string }) {
        return makeActionBuilder({ listId, uuid }, 'CREATE_LIST_ELEMENT')(element)
      },
      sort: makeActionBuilder(identifiers, 'SORT_LIST_ELEMENT'),
    }
  },

  element({ listId, uuid }: IdentifiersFor<'LIST_ELEMENT'>) {
    const identifiers = { listId, uuid }
    const load = makeLoader('load', 'LIST_ELEMENT', identifiers, 'short')
    return {
      load,
      subscribe: makeSubscribe({
        resource: 'LIST_ELEMENTS',
        identifiers: { listId },
        // Without named changes this field may be among them, so it is loaded again. Otherwise it
        // is searched by both list and uuid.
        transform: ({ changes }) => (changes.reloadNeeded ? load() : findRecord<ListElement>(changes, identifiers)),
      }),
      /** Takes the whole changed field too. */
      update: makeActionBuilder(identifiers, 'UPDATE_LIST_ELEMENT', changed => pick(changed ?? {}, elementKeys)),
      updateMindmap: makeActionBuilder(identifiers, 'UPDATE_MINDMAP'),
      copy(
        given: {
          newElementParams?: Partial<Pick<ListElement, 'uuid' | 'name' | 'description'>>
          copyEntryValues?: boolean
        } = {},
      ) {
        // The action is addressed to the new field, not to the one it copies. Copying `a` to a new
        // uuid `b` gives the identifier `b` and `uuidOfElementToCopy: 'a'`. The completed
        // parameters replace the given ones.
        const newElementParams = { uuid: createUUID(), ...given.newElementParams }
        return makeActionBuilder(
          { listId, uuid: newElementParams.uuid },
          'COPY_LIST_ELEMENT',
        )({ ...given, newElementParams, uuidOfElementToCopy: uuid })
      },
      migrate: makeActionBuilder(identifiers, 'MIGRATE_LIST_ELEMENT'),
      deprecate: makeActionBuilder(identifiers, 'DEPRECATE_LIST_ELEMENT'),
      restore: makeActionBuilder(identifiers, 'RESTORE_LIST_ELEMENT'),
      delete: makeActionBuilder(identifiers, 'DELETE_LIST_ELEMENT'),
    }
  },

  categorySortOrder(identifiers: IdentifiersFor<'CATEGORY_SORT_ORDER'>) {
    const load = makeLoader('load', 'CATEGORY_SORT_ORDER', identifiers)
    return {
      load,
      sort: makeActionBuilder(identifiers, 'SORT_CATEGORIES'),
      deleteCombination: makeActionBuilder(identifiers, 'DELETE_CATEGORIES_COMBINATION'),
      subscribe: makeSubscribe({
        resource: 'CATEGORY_SORT_ORDER',
        identifiers,
        // The order is one record, not a collection, so it is taken as told and loaded only if the
        // changes hold none.
        transform: ({ changes }) => oneOf<CategorySortOrder>(changes, load),
      }),
    }
  },
})
export default makeElementAccessors

declare module '#client/store' {
  interface AccessorAreas {
    elements: ReturnType<typeof makeElementAccessors>
  }
}
