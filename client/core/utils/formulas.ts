/** Formulas name fields by their uuids. People read the names of the fields instead. */
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'

const uuid = '[\\da-f]{8}-[\\da-f]{4}-4[\\da-f]{3}-[89abAB][\\da-f]{3}-[\\da-f]{12}'
/** `sum(reference:field)`, a value over the entries that a field refers to, or a field by itself. */
const mention = new RegExp(`\\b(sum|avg|min|max|count)\\((${uuid}):(${uuid})\\)|${uuid}`, 'g')

interface Formula {
  formulaWithIds: string
  /** The fields of the formula's own list. */
  listElements: readonly ListElement[]
  loadElements: (listId: number) => Promise<readonly ListElement[]>
}

export async function getReadableFormulaString({
  formulaWithIds,
  listElements,
  loadElements,
}: Formula): Promise<string> {
  async function write([whole, operation, reference, far]: RegExpMatchArray): Promise<string> {
    if (!operation) return bracket(elementIn(listElements, whole).name)
    const referring = elementIn(listElements, reference)
    const farElements = await loadElements(targetListOf(referring))
    return `${operation}({${referring.name}:${elementIn(farElements, far).name}})`
  }
  const names = await Promise.all([...formulaWithIds.matchAll(mention)].map(write))
  return formulaWithIds.replace(mention, () => names.shift() as string)
}

/** The far field stands in the list whose entries a reference shows. */
const targetListOf = ({ elementcategory, elementData, listId }: ListElement): number =>
  (elementcategory === elementcategoriesByName.References.id && elementData?.childList?.id) || listId

const bracket = (name: string): string => (/\W/.test(name) ? `{${name}}` : name)

function elementIn(elements: readonly ListElement[], uuid: string | undefined): ListElement {
  const element = elements.find(each => each.uuid === uuid)
  if (!element) throw new Error(`The formula names the field ${uuid}, which does not exist`)
  return element
}
