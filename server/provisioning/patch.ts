/** PATCH of SCIM: what a resource is after its operations. Pure: whoever asked for it saves the difference. */
import {
  attributeOf,
  type DirectoryResource,
  type Filter,
  isResource,
  keyFor,
  type Path,
  parsePath,
} from './attributes'
import { ScimError } from './scim-error'

interface Operation {
  op: 'add' | 'replace' | 'remove'
  path: string
  value?: unknown
}

/** Each looks through the whole resource. */
const maxOperations = 1000

function readOperations(body: DirectoryResource): Operation[] {
  const refuse = () => new ScimError(400, 'invalidSyntax', `Operations has to be a list of 1 to ${maxOperations}`)
  const given = attributeOf(body, 'Operations')
  if (!Array.isArray(given) || !given.length || given.length > maxOperations) throw refuse()
  const operations = given.flatMap((each): Operation[] => {
    const op = String(attributeOf(each, 'op')).toLowerCase() as Operation['op']
    const path = attributeOf(each, 'path')
    const value = attributeOf(each, 'value')
    if (!['add', 'replace', 'remove'].includes(op))
      throw new ScimError(400, 'invalidSyntax', 'This operation is unknown')
    if (path !== undefined && typeof path !== 'string')
      throw new ScimError(400, 'invalidPath', 'The path has to be a text')
    if (path) return [{ op, path, value }]
    if (op === 'remove') throw new ScimError(400, 'noTarget', 'What is removed needs a path')
    if (!isResource(value)) throw new ScimError(400, 'invalidValue', 'Without a path the value has to be an object')
    // Some directories name the paths here.
    return Object.entries(value).map(([name, inner]) => ({ op, path: name, value: inner }))
  })
  if (operations.length > maxOperations) throw refuse()
  return operations
}

const set = (resource: DirectoryResource, name: string, value: unknown): DirectoryResource => {
  const key = keyFor(resource, name)
  const { [key]: _, ...others } = resource
  return value === undefined || value === null ? others : { ...others, [key]: value }
}

/** Members are the same when their value is: what else they say of it may be left out. */
const keyOfMember = (member: unknown) => JSON.stringify(attributeOf(member, 'value') ?? member)
function without(members: unknown[], others: unknown[]): unknown[] {
  const keys = new Set(others.map(keyOfMember))
  return members.filter(member => !keys.has(keyOfMember(member)))
}

function combine(present: unknown, given: unknown, op: Operation['op']): unknown {
  if (Array.isArray(present)) {
    const added = [given].flat()
    return op === 'replace' ? added : [...without(present, added), ...added]
  }
  return isResource(present) && isResource(given) ? { ...present, ...given } : given
}

function changeMembers(
  members: unknown[],
  filter: Filter,
  subName: string | undefined,
  { op, value }: Operation,
): unknown[] {
  if (op === 'remove' && !subName) return members.filter(member => !filter(member))
  if (!members.some(filter)) throw new ScimError(400, 'noTarget', 'Nothing matches the filter of the path')
  const change = (member: unknown) => {
    if (!isResource(member)) return value
    if (!subName) return isResource(value) ? { ...member, ...value } : set(member, 'value', value)
    return set(member, subName, op === 'remove' ? undefined : value)
  }
  return members.map(member => (filter(member) ? change(member) : member))
}

/** `emails[type eq "work"].value` of somebody who has none yet: it makes one, as directories expect. */
function makeMember(path: string, { subName }: Path, value: unknown): DirectoryResource {
  const type = /\btype\s+eq\s+"([^"]*)"/i.exec(path)?.[1]
  return { ...(type && { type }), ...(subName ? { [subName]: value } : isResource(value) ? value : { value }) }
}

function apply(resource: DirectoryResource, operation: Operation): DirectoryResource {
  const { op, path, value } = operation
  const named = parsePath(path)
  const { name, filter, subName } = named
  const present = attributeOf(resource, name)
  if (filter) {
    const members = [present ?? []].flat()
    if (op !== 'remove' && !members.some(filter))
      return set(resource, name, [...members, makeMember(path, named, value)])
    return set(resource, name, changeMembers(members, filter, subName, operation))
  }
  if (subName) {
    const inner = isResource(present) ? present : {}
    return set(resource, name, set(inner, subName, op === 'remove' ? undefined : value))
  }
  if (op !== 'remove') return set(resource, name, combine(present, value, op))
  // Some directories name the members to remove in the value.
  const removed = value === undefined ? undefined : [value].flat()
  return set(resource, name, removed && Array.isArray(present) ? without(present, removed) : undefined)
}

/** Can pause behind each operation: a group may have thousands of members. */
export function* patch(resource: DirectoryResource, body: DirectoryResource): Generator<void, DirectoryResource> {
  let made = resource
  for (const operation of readOperations(body)) {
    made = apply(made, operation)
    yield
  }
  return made
}
