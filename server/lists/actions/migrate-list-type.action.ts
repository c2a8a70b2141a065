/** Makes a list one of another kind. No value changes: its fields and categories only play other parts from now on. */
import { isEqual } from 'es-toolkit'
import type { Category, ElementRoles, ListElement } from '#contract/lists'
import { neededRights } from '#contract/rights'
import { getMigratableListTypes } from '#shared/apps/app-rules'
import { listResourceTypes } from '#shared/constants/data-model/resources'
import { typeNameOf } from '#shared/entries/rules'
import { TavrikError } from '#shared/errors/errors'
import { typesByRole } from '#shared/lists/element-schema'
import { isListSomeKindOfTaskList } from '#shared/lists/resource-types'
import { createUUID } from '#shared/utils/random'
import { defineAction, type ResourceChange } from '../../action'
import { addElement, readElements } from '../../elements/elements'
import { listTarget, requireRight } from '../../rights/rights'
import { changeList } from '../changing'
import { workloadElement } from '../first-elements'
import { changeRecord, getRecord } from '../records'

const refuse = (why: string) => new TavrikError('API_VALIDATION_FAILED', `elementRoles ${why}`)
const isConvertible = (role: string): role is keyof typeof typesByRole => Object.hasOwn(typesByRole, role)

/** By the uuid of the field. */
function readRoles(elementRoles: ElementRoles, elements: readonly ListElement[]): Map<string, string> {
  const roles = new Map<string, string>()
  for (const [role, given] of Object.entries(elementRoles)) {
    const element = elements.find(({ uuid }) => uuid === given?.elementUUID)
    if (!element || !isConvertible(role) || typeNameOf(element) !== typesByRole[role])
      throw refuse('names a field that can not play its part')
    if (roles.has(element.uuid)) throw refuse('gives one field two parts')
    roles.set(element.uuid, role)
  }
  return roles
}

function withStages(categories: readonly Category[], { categoryRoles }: ElementRoles[string]): Category[] {
  const [todo, done] = ['todo', 'done'].map(role =>
    categories.find(each => !each.deprecated_at && each.uuid === categoryRoles?.[role]?.categoryUUID),
  )
  if (!todo || !done || todo === done) throw refuse('needs one category for what is open and another for what is done')
  const roles = new Map([[todo, 'todo'] as const, [done, 'done'] as const])
  return categories.map(category => ({ ...category, resourceRole: roles.get(category) ?? null }))
}

export default defineAction('MIGRATE_LIST_TYPE', ({ identifiers: { id }, payload, ...call }) => {
  const { database, now } = call
  const { listType } = payload
  const elementRoles = payload.elementRoles as ElementRoles
  requireRight(call, listTarget(id), neededRights.MIGRATE_LIST_TYPE)
  if (!getMigratableListTypes(getRecord(database, 'lists', id)).some(type => type === listType))
    throw new TavrikError('MIGRATION_NOT_AVAILABLE')
  const elements = readElements(database, id)
  const roles = readRoles(elementRoles, elements)
  if (isListSomeKindOfTaskList({ resourceType: listType }) && !elementRoles.stage)
    throw new TavrikError('LIST_HAS_NO_TASK_ELEMENT')

  const changed = elements.flatMap((before): ResourceChange[] => {
    const former = before.resourceRole ?? null
    const resourceRole = roles.get(before.uuid) ?? (former && !isConvertible(former) ? former : null)
    const stage = resourceRole === 'stage' && elementRoles.stage
    const elementData = stage
      ? {
          ...before.elementData,
          predefinedCategories: withStages(before.elementData?.predefinedCategories ?? [], stage),
        }
      : before.elementData
    if (resourceRole === former && isEqual(elementData, before.elementData)) return []
    return [
      {
        resource: 'LIST_ELEMENT',
        before,
        after: changeRecord(database, 'elements', before.id, { resourceRole, elementData, updated_at: now }),
      },
    ]
  })
  // Every project can plan what fits into people's days.
  if (listType === listResourceTypes.PROJECT && ![...roles.values()].includes('workload')) {
    const after = addElement(call, id, createUUID(), workloadElement(call.user.settings?.language))
    changed.push({ resource: 'LIST_ELEMENT', after })
  }
  const { result, changes } = changeList(call, id, { resourceType: listType })
  return { result, changes: [...changes, ...changed] }
})
