/**
 * `ListElementGenerator`: new fields with the defaults of their type, and the first field of a type for whatever needs
 * one.
 */
import { type Needs, text } from '#client/core'
import type { List, ListElement } from '#contract/lists'
import type { Elementcategory, FieldTypeName } from '#shared/elements/element-categories'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'

export type ListElementGenerator = ReturnType<typeof makeListElementGenerator>

declare module '#client/core' {
  interface Services {
    ListElementGenerator: ListElementGenerator
  }
}

interface NewElement {
  elementcategory: Elementcategory
  /**
   * The fields that the list has already. Only their types matter, for the number in the name.
   */
  listElements: readonly Pick<ListElement, 'elementcategory'>[]
  name?: string
  description?: string
  listId?: number
  listElementUuid?: string
}
interface InList {
  list: Pick<List, 'id'>
  elementcategories: readonly Elementcategory[]
}

/**
 * The defaults belong to the type and are shared by all its fields. Without the deep copy, editing
 * one field's data would change what later fields start with.
 */
const defaultsOf = ({ businessDataDefaults, elementDataDefaults }: Elementcategory) =>
  structuredClone({ businessData: businessDataDefaults, elementData: elementDataDefaults }) as Pick<
    ListElement,
    'businessData' | 'elementData'
  >

export function makeListElementGenerator({ TavrikStore }: Needs<'TavrikStore'>) {
  /** A dialog proposes it and hands it back: then nobody has chosen a name. */
  let lastGeneratedName = ''

  function generateName({ elementcategory: { id, translateId }, listElements }: NewElement): string {
    // Counts fields of the same type, whatever they are called. With none the name is the bare
    // type name, such as "Labels"; with two it is "Labels 3".
    const count = listElements.filter(({ elementcategory }) => elementcategory === id).length
    lastGeneratedName = count ? `${text(translateId)} ${count + 1}` : text(translateId)
    return lastGeneratedName
  }

  /** By list and type. Files that are dropped together ask for their field at the same moment. */
  const underWay = new Map<string, Promise<ListElement>>()
  // Nothing is awaited between looking into `underWay` and writing to it. So a second call for the
  // same list and type gets the first one's promise, and the field is not created twice.
  const getOrCreate =
    (typeName: FieldTypeName) =>
    (given: InList): Promise<ListElement> => {
      const key = `${given.list.id} ${typeName}`
      const present = underWay.get(key)
      if (present) return present
      // The entry goes on failure too, so a later call tries afresh. `findOrCreate` is async, so
      // even an immediate error arrives as a rejection, and the removal runs after the `set`
      // below.
      const element = findOrCreate(typeName, given).finally(() => underWay.delete(key))
      underWay.set(key, element)
      return element
    }

  async function findOrCreate(
    typeName: FieldTypeName,
    { list: { id: listId }, elementcategories }: InList,
  ): Promise<ListElement> {
    const type = elementcategories.find(({ name }) => name === typeName)
    // Fails before the store is asked, both for a type that the caller did not pass along and for
    // a list without an id.
    if (!type || listId === undefined) throw new TavrikError('NOT_FOUND')
    const elements = TavrikStore.elements({ listId })
    const present = (await elements.load()).find(({ elementcategory }) => elementcategory === type.id)
    if (present) return present
    // Asked only once a field has to be made, so people who may just read still get one that
    // exists.
    await TavrikStore.currentUser().checkPermissions({ listId, permissions: ['createListElements'] })
    return TavrikStore.dispatch(
      elements.create({ elementcategory: type.id, name: text(type.translateId), ...defaultsOf(type) }),
    )
  }

  return {
    // Only builds the field; storing it is up to the caller. A name equal to the last proposal is
    // generated anew, as fields may have been added since. `listId` and `description` are left out
    // when undefined, so their keys do not appear at all.
    createListElementFor(given: NewElement): Omit<ListElement, 'id' | 'listId'> & { listId?: number } {
      const { elementcategory, name, description, listId, listElementUuid = createUUID() } = given
      return {
        uuid: listElementUuid,
        elementcategory: elementcategory.id,
        deprecated_at: null,
        isPrimary: false,
        name: name && name !== lastGeneratedName ? name : generateName(given),
        ...defaultsOf(elementcategory),
        ...(listId !== undefined && { listId }),
        ...(description !== undefined && { description }),
      }
    },
    // Changes the given field in place and returns it. Its `businessData` and `elementData` are
    // replaced as a whole, not merged.
    setDefaultValuesOfListElementForEC: <Field extends object>(element: Field, type: Elementcategory) =>
      Object.assign(element, defaultsOf(type)),
    getOrCreateFileElementForList: getOrCreate('Files'),
    getOrCreateCategoriesElementForList: getOrCreate('Categories'),
    getOrCreatePersonElementForList: getOrCreate('Persons'),
    getOrCreateDateElementForList: getOrCreate('Date'),
    getOrCreateSubentriesElementForList: getOrCreate('Subentries'),
  }
}
