/** A rule that works on one certain entry goes on with it in its new list, as references do. */
import { groupBy, isEqual, isPlainObject, mapValues } from 'es-toolkit'
import { constantOf, isNode } from '#shared/expressions/nodes'
import type { ResourceChange } from '../action'
import type { BelongingContext, Successor } from '../belongings/define-belongings'
import { findRecord } from '../lists/records'
import { findOrganizationId, listTarget } from '../rights/rights'
import type { Database } from '../runtime'
import { automations } from './automations'

const constant = (value: unknown) => ({ type: 'constant', value })
/** Of an entry. Elsewhere somebody may have given theirs the same uuid. */
const nameIn = (listId: unknown, uuid: unknown) => `${listId} ${uuid}`

/** By the uuids of fields. One without a place there stays as it is: then the run fails, and says so. */
function findFieldNames(database: Database, { fields }: Successor): Map<string, string> {
  const uuidOf = (id: number) => findRecord(database, 'elements', id)?.uuid
  return new Map(
    [...fields].flatMap(([from, to]) => {
      const [before, after] = [uuidOf(from), uuidOf(to)]
      return before && after ? [[before, after]] : []
    }),
  )
}

function leadToSuccessors(part: unknown, successors: ReadonlyMap<string, Successor>, database: Database): unknown {
  if (Array.isArray(part)) return part.map(inner => leadToSuccessors(inner, successors, database))
  if (!isPlainObject(part)) return part
  const findNamed = (node: unknown) =>
    isNode(node) && node.type === 'entry-identifiers'
      ? successors.get(nameIn(constantOf(node.listId), constantOf(node.uuid)))
      : undefined
  const own = findNamed(part)
  if (own) return { ...part, listId: constant(own.copy.listId), uuid: constant(own.copy.uuid) }
  const led = mapValues(part, inner => leadToSuccessors(inner, successors, database))
  // What stands beside the entry names its fields.
  const beside = findNamed(part.entryIdentifiers)
  if (!beside) return led
  const names = findFieldNames(database, beside)
  const rename = (node: unknown) => constant(names.get(String(constantOf(node))) ?? constantOf(node))
  const { elementUUID, entryPrototype } = led as {
    elementUUID?: unknown
    entryPrototype?: { elementValues?: object[] }
  }
  return {
    ...led,
    ...(elementUUID !== undefined && { elementUUID: rename(elementUUID) }),
    ...(entryPrototype?.elementValues && {
      entryPrototype: {
        ...entryPrototype,
        elementValues: entryPrototype.elementValues.map(each => ({
          ...each,
          elementUUID: rename((each as { elementUUID?: unknown }).elementUUID),
        })),
      },
    }),
  }
}

export function followMoved({ database, now }: BelongingContext, moved: readonly Successor[]): ResourceChange[] {
  // A rule works in its own organization. Elsewhere nobody could see or stop it.
  const byOrganization = groupBy(moved, ({ copy }) => findOrganizationId(database, listTarget(copy.listId)) ?? 0)
  return Object.entries(byOrganization).flatMap(([organizationId, each]) => {
    const successors = new Map(each.map(one => [nameIn(one.original.listId, one.original.uuid), one]))
    const rules = automations.findAll(
      database,
      'organizationId = ? AND deprecated_at IS NULL ORDER BY id',
      Number(organizationId),
    )
    return rules.flatMap((before): ResourceChange[] => {
      const actions = leadToSuccessors(before.actions, successors, database) as typeof before.actions
      if (isEqual(actions, before.actions)) return []
      const after = automations.change(database, before.id, { actions, updated_at: now })
      return [{ resource: 'AUTOMATION', before, after }]
    })
  })
}
