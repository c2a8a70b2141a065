import { findOut, joinNames, joinSentences, type Scope, text } from '#client/core'
import { findWorkedOut } from '#client/lists'
import { isConfirmed } from '#client/ui'
import { dependsOnField } from '#client/viewModi/framework'
import type { Access } from '#contract/accesses'
import type { Category, ListElement } from '#contract/lists'
import { filterTermModi } from '#shared/constants/data-model/filters'
import { constantOf, isNode } from '#shared/expressions/nodes'
import { getAllFilterTerms } from '#shared/filters/filter-tree'
import { viewTypes } from '#shared/views/view-types'

/** Without the field their questions have nowhere to put an answer, and the whole form is closed to everybody. */
async function findFormsThatAsk(scope: Scope, element: ListElement): Promise<string[]> {
  const views = await scope.service('TavrikStore').listViews({ listId: element.listId }).load()
  return views.filter(view => view.type === viewTypes.FORM && dependsOnField(view, element)).map(({ name }) => name)
}

async function findAutomations(scope: Scope, isUsedIn: (part: unknown) => boolean): Promise<string[]> {
  const automations = await scope.service('TavrikStore').automations().load()
  return automations.filter(({ trigger, actions }) => isUsedIn([trigger, actions])).map(({ name }) => name)
}
/** Conditions name a field by its id, and all other parts of an automation by its uuid. */
const names =
  ({ id, uuid }: ListElement) =>
  (steps: unknown): boolean =>
    new RegExp(`"${uuid}"|"elementId":${id}\\b`).test(JSON.stringify(steps))
/** Whether one of these labels of the field is given, or asked for by a condition. */
const namesLabel = ({ id, uuid }: ListElement, labelIds: ReadonlySet<unknown>) =>
  function isUsedIn(part: unknown): boolean {
    if (typeof part !== 'object' || part === null) return false
    const { elementId, filterCategories, elementUUID, value } = part as Record<string, unknown>
    const asked = elementId === id ? filterCategories : undefined
    const given = constantOf(elementUUID) === uuid && isNode(value) ? constantOf(value.categories) : undefined
    return [asked, given].flat().some(label => labelIds.has(label)) || Object.values(part).some(isUsedIn)
  }

/**
 * The people, groups and links that see only the entries with certain values of the field: no entry meets a condition on
 * an archived one. Users who may not read the restrictions of others get none.
 */
async function findLimitedBy(scope: Scope, { id, listId }: ListElement): Promise<string[]> {
  const store = scope.service('TavrikStore')
  const { getGroupName } = scope.service('TavrikOrganizationService')
  const isLimited = ({ entryRestrictions }: Access) =>
    getAllFilterTerms(entryRestrictions?.filter).some(({ elementId }) => elementId === id)
  const limited = (await store.listAccesses({ listId }).load()).filter(isLimited)
  if (!limited.length) return []
  const [users, groups] = await Promise.all([store.users().load(), store.groups().load()])
  return limited.flatMap(({ userId, groupId, provider, providerData }) => {
    if (provider) return provider === 'public' ? text('PUBLIC_ACCESS') : (providerData?.name ?? [])
    const user = users.find(({ id }) => id === userId)
    if (user) return user.fullname || user.username
    const group = groups.find(({ id }) => id === groupId)
    return group ? getGroupName(group) : []
  })
}

/**
 * What stops working for others once the field is archived. Empty where nothing does. Formulas go on without it, and
 * would give other results without a word, and so do automations; forms don't.
 */
export async function describeLosses(scope: Scope, element: ListElement): Promise<string> {
  const [formulas, forms, automations, limited] = await Promise.all([
    findOut(findWorkedOut(scope.service('Injector'), element), []),
    findOut(findFormsThatAsk(scope, element), []),
    findOut(findAutomations(scope, names(element)), []),
    findOut(findLimitedBy(scope, element), []),
  ])
  return joinSentences([
    formulas?.length ? text('FIELD_COMMANDS.ARCHIVE_USED', { formulas: joinNames(formulas) }) : '',
    forms?.length ? text('FIELD_COMMANDS.ARCHIVE_ASKED', { forms: joinNames(forms) }) : '',
    automations?.length ? text('FIELD_COMMANDS.ARCHIVE_AUTOMATED', { automations: joinNames(automations) }) : '',
    limited?.length ? text('FIELD_COMMANDS.ARCHIVE_LIMITS', { names: joinNames(limited) }) : '',
    !(formulas && forms && automations && limited) && text('PLACES.DEPENDENTS_UNKNOWN'),
  ])
}

/** Before a field is archived. */
export async function confirmArchiving(scope: Scope, element: ListElement): Promise<true> {
  const confirms = scope.service('TavrikConfirmService')
  const losses = await describeLosses(scope, element)
  if (!losses) return confirms.confirmDeprecateElement(element)
  return confirms.confirmDelete({
    title: text('CONFIRM_DELETION.DEPRECATE_ELEMENT.TITLE', { element: element.name }),
    text: losses,
    okButtonText: text('BUTTONS.DEPRECATE'),
  })
}

/**
 * Before labels of a field are taken away: entries keep them, and filters for the others miss these entries. False: they
 * are to stay.
 */
export async function confirmRemoving(
  scope: Scope,
  element: ListElement,
  changed: readonly Category[] | undefined,
): Promise<boolean> {
  const { id: elementId, listId, elementData } = element
  const gone = new Set(changed?.flatMap(({ id, deprecated_at }) => (id && deprecated_at ? id : [])))
  const removed = (elementData?.predefinedCategories ?? []).filter(
    ({ id, deprecated_at }) => !deprecated_at && gone.has(id ?? 0),
  )
  if (!removed.length) return true
  const terms = removed.map(({ id }) => ({
    elementId,
    modus: filterTermModi.CONTAINS,
    filterCategories: [id as number],
  }))
  const counting = scope
    .service('TavrikStore')
    .entries({ listId })
    .count({ filter: { AND: { OR: { TERMS: terms } } } })
  const [count, automations] = await Promise.all([
    findOut(
      counting.then(({ filteredTotal }) => filteredTotal),
      0,
    ),
    findOut(findAutomations(scope, namesLabel(element, gone)), []),
  ])
  if (count === 0 && !automations?.length) return true
  const labels = joinNames(removed.map(({ name }) => name))
  return isConfirmed(
    scope.service('TavrikConfirmService').confirmDelete({
      title: text('ELEMENT_SETTINGS.REMOVE_LABELS', { labels }),
      text: joinSentences([
        count ? text('ELEMENT_SETTINGS.REMOVED_LABELS_STAY', { count }) : '',
        automations?.length
          ? text('ELEMENT_SETTINGS.REMOVED_LABELS_AUTOMATED', { automations: joinNames(automations) })
          : '',
        (count === undefined || !automations) && text('PLACES.DEPENDENTS_UNKNOWN'),
      ]),
      okButtonText: text('BUTTONS.REMOVE'),
    }),
  )
}
