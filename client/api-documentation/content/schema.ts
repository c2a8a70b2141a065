/** JSON Schema, as far as the API needs it, and examples that fit it. */
import { type Description, type Descriptions, type TypeName, validateParameters } from '#shared/utils/validate'

type Value = string | number | boolean
export interface Schema {
  type?: 'object' | 'array' | 'string' | 'number' | 'boolean' | 'null'
  properties?: Readonly<Record<string, Schema>>
  required?: readonly string[]
  additionalProperties?: Schema
  items?: Schema
  anyOf?: readonly Schema[]
  enum?: readonly Value[]
  const?: Value
  $ref?: string
  maxLength?: number
  maxItems?: number
  default?: unknown
}

/** What the build reads from the contract's types. */
export interface ContractTypes {
  requests: Readonly<Record<string, { answer: Schema; body?: Schema }>>
  /** By name: `{ $ref: '#/definitions/List' }` is the one under `List`. */
  types: Readonly<Record<string, Schema>>
}

/** The name of a type that stands elsewhere. */
export const referenceIn = ({ $ref }: Schema): string | undefined => $ref?.split('/').pop()

const plainTypes = ['object', 'array', 'string', 'number', 'boolean', 'null'] as const
const isPlain = (name: TypeName): name is (typeof plainTypes)[number] => plainTypes.some(each => each === name)
const isOptional = ({ type, ...description }: Description) =>
  [type].flat().includes('absent') || 'default' in description

/** What the server checks, as a schema. */
export function schemaOf(description: Description): Schema {
  const { type, items, fields, values, max, customCheck } = description
  // Whether a value is among some is checked by a function that names them.
  const known = (customCheck as { values?: readonly Value[] } | undefined)?.values
  const names = [type ?? 'any'].flat().filter(isPlain)
  const schemas = names.map(
    (name): Schema => ({
      type: name,
      ...(name === 'array' && items && { items: schemaOf(items) }),
      ...(name === 'array' && max !== undefined && { maxItems: max }),
      ...(name === 'string' && max !== undefined && { maxLength: max }),
      ...(name === 'object' && fields && schemaOfFields(fields)),
      ...(name === 'object' && values && { additionalProperties: schemaOf(values) }),
      ...((name === 'string' || name === 'number') && known && { enum: known }),
    }),
  )
  const [first = {}] = schemas
  const schema = schemas.length > 1 ? { anyOf: schemas } : first
  return description.default === undefined ? schema : { ...schema, default: description.default }
}

export function schemaOfFields(fields: Descriptions): Schema {
  const required = Object.keys(fields).filter(name => fields[name] && !isOptional(fields[name]))
  return {
    type: 'object',
    properties: Object.fromEntries(Object.entries(fields).map(([name, field]) => [name, schemaOf(field)])),
    ...(required.length > 0 && { required }),
  }
}

/** By the name of a member: the first that fits both name and type. */
const examples: readonly (readonly [RegExp, unknown])[] = [
  [/^(uuid|.*UUID|.*Uuid)$/, '3f0e8c1a-52b4-4d0f-9a55-8f6f4f7f2a10'],
  [/shortId$/i, 'Qm4x8T'],
  [/^date(From|To)$/, '2027-03-15'],
  [/(_at|date)$/i, '2027-03-15T09:30:00.000Z'],
  [/email/i, 'mara@example.org'],
  [/url|href|link|uri$/i, 'https://example.org/'],
  [/^(fullname)$/, 'Mara Okafor'],
  [/^(username)$/, 'mara'],
  [/color/i, '#0a7f8c'],
  [/language|locale/i, 'en'],
  [/timezone/i, 'Europe/Berlin'],
  [/^(name|title)$/, 'Spring campaign'],
  [/^(message|text|description|comment)$/, 'Ready for a first look.'],
  [/(^id|Id|AllId|_by)$/, 5],
]
const usual = { string: 'text', number: 1, boolean: true, null: null } as const

/** A value as the server could give it. Types that hold themselves end after some steps. */
export function exampleOf(schema: Schema, types: ContractTypes['types'], name = '', depth = 0): unknown {
  if (schema.const !== undefined) return schema.const
  if (schema.enum) return schema.enum[0]
  if (schema.anyOf) {
    const preferred = schema.anyOf.find(({ type }) => type !== 'null')
    return preferred ? exampleOf(preferred, types, name, depth) : null
  }
  const reference = referenceIn(schema)
  if (reference) return depth > 2 ? {} : exampleOf(types[reference] ?? {}, types, name, depth + 1)
  if (schema.type === 'array')
    return depth > 2 || !schema.items ? [] : [exampleOf(schema.items, types, name.replace(/s$/, ''), depth + 1)]
  if (schema.type === 'object') {
    const members = Object.entries(schema.properties ?? {}).filter(
      ([key]) => depth < 2 || schema.required?.includes(key),
    )
    return Object.fromEntries(members.map(([key, member]) => [key, exampleOf(member, types, key, depth + 1)]))
  }
  if (!schema.type) return {}
  const fitting = examples.find(([pattern, value]) => typeof value === schema.type && pattern.test(name))
  return fitting ? fitting[1] : usual[schema.type]
}

function isTaken(value: unknown, description: Description): boolean {
  try {
    validateParameters({ value }, { value: description })
    return true
  } catch {
    return false
  }
}
/** Others that a record may belong to. Nobody has those of an example. */
const isReference = (name: string) => /(Ids?|UUIDs?|Uuids?|_at)$/.test(name)
/** A body that the server takes: what may be left out stays in where its example says something true. */
export const exampleOfFields = (fields: Descriptions, types: ContractTypes['types']): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(fields).flatMap(([name, field]) => {
      const example = exampleOf(schemaOf(field), types, name, 1)
      return isOptional(field) && (isReference(name) || !isTaken(example, field)) ? [] : [[name, example]]
    }),
  )
