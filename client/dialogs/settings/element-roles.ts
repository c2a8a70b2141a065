/**
 * Which field of a list plays which part after the list has become one of another kind. Reads no screen and no store.
 * Always true: a field plays one part at most, and so does a category.
 */
import type { Category, ElementRoles, ListElement } from '#contract/lists'
import { typeNameOf } from '#shared/entries/rules'
import { type ElementSchema, getCategorySchemaForElement } from '#shared/lists/element-schema'

const keep = <T>(roles: Readonly<Record<string, T>>, isKept: (role: T, name: string) => boolean): Record<string, T> =>
  Object.fromEntries(Object.entries(roles).filter(([name, role]) => isKept(role, name)))

type CategoryRoles = NonNullable<ElementRoles[string]['categoryRoles']>

export const selectableFor = ({ elementcategory }: ElementSchema, elements: readonly ListElement[]): ListElement[] =>
  elements.filter(element => typeNameOf(element) === elementcategory)

export const offeredCategories = ({ elementData }: ListElement): Category[] =>
  (elementData?.predefinedCategories ?? []).filter(({ deprecated_at }) => !deprecated_at)

/** By the part that a category plays already. Where there are as many categories as parts, by their places. */
export function getDefaultCategoryRoles(element: ListElement, resourceRole: string): CategoryRoles | undefined {
  const schema = getCategorySchemaForElement({ resourceRole })
  if (!schema) return undefined
  const categories = offeredCategories(element)
  const found = schema.flatMap((part, index) => {
    const category =
      categories.find(each => each.resourceRole === part.resourceRole) ??
      (categories.length === schema.length ? categories[index] : undefined)
    return category ? [[part.resourceRole, { categoryUUID: category.uuid }] as const] : []
  })
  return Object.fromEntries(found)
}

const roleFor = (element: ListElement, { resourceRole }: ElementSchema): ElementRoles[string] => {
  const categoryRoles = getDefaultCategoryRoles(element, resourceRole)
  return { elementUUID: element.uuid, ...(categoryRoles && { categoryRoles }) }
}

/** What can be proposed for each part. A former choice counts most, then the part that a field plays already. */
export function proposeRoles(
  schema: readonly ElementSchema[],
  elements: readonly ListElement[],
  former: ElementRoles,
): ElementRoles {
  const taken = new Set<string>()
  const roles: ElementRoles = {}
  for (const part of schema) {
    const free = selectableFor(part, elements).filter(({ uuid }) => !taken.has(uuid))
    const before = former[part.resourceRole]
    const element =
      free.find(({ uuid }) => uuid === before?.elementUUID) ??
      free.find(({ resourceRole }) => resourceRole === part.resourceRole) ??
      free[0]
    if (!element) continue
    taken.add(element.uuid)
    roles[part.resourceRole] =
      before?.elementUUID === element.uuid && before.categoryRoles ? before : roleFor(element, part)
  }
  return roles
}

/** Null takes an optional part away; a part that is needed keeps its field. */
export function chooseElement(roles: ElementRoles, part: ElementSchema, element: ListElement | null): ElementRoles {
  if (!element) return part.optional ? keep(roles, (_, name) => name !== part.resourceRole) : roles
  return {
    ...keep(roles, ({ elementUUID }) => elementUUID !== element.uuid),
    [part.resourceRole]: roleFor(element, part),
  }
}

export function chooseCategory(
  roles: ElementRoles,
  elementRole: string,
  categoryRole: string,
  category: Category,
): ElementRoles {
  const role = roles[elementRole]
  if (!role) return roles
  const others = keep(role.categoryRoles ?? {}, ({ categoryUUID }) => categoryUUID !== category.uuid)
  return {
    ...roles,
    [elementRole]: { ...role, categoryRoles: { ...others, [categoryRole]: { categoryUUID: category.uuid } } },
  }
}

export const isComplete = (schema: readonly ElementSchema[], roles: ElementRoles): boolean =>
  schema.every(({ resourceRole, optional }) => {
    const role = roles[resourceRole]
    if (!role) return optional
    const parts = getCategorySchemaForElement({ resourceRole }) ?? []
    return parts.every(part => role.categoryRoles?.[part.resourceRole]?.categoryUUID)
  })
