/**
 * `apiDocumentationData`: the whole documentation as records, made of the contract itself. Only the titles and the
 * written pages are anybody's words.
 */

import contractTypes from 'virtual:contract-types'
import { sortBy } from 'es-toolkit'
import '#contract/all'
import { allRequests, type RequestDescription } from '#contract/define'
import { staffRequests } from '#contract/staff'
import { type ErrorKey, TavrikError, TavrikErrorCodes } from '#shared/errors/errors'
import type { Descriptions } from '#shared/utils/validate'
import { bodies } from './bodies'
import { exampleOf, exampleOfFields, referenceIn, type Schema, schemaOf, schemaOfFields } from './schema'
import { type DocumentedName, type FileRequestName, type Group, type GroupId, groups, placeOf } from './titles'

/** A value: a record with its members, a list of others, one of a named type, or a plain one. */
export type DefinitionNode = { example?: unknown } & (
  | { type: 'object'; content: readonly DefinitionMember[] }
  | { type: 'list'; content: DefinitionNode }
  | { type: 'ref'; content: string }
  | { type: 'value'; content: string }
)
export interface DefinitionMember {
  key: string
  isOptional: boolean
  value: DefinitionNode
}
export interface ApiHeader {
  name: string
  value: string
}
/** What goes over the line, in one direction. */
export interface ApiMessage {
  headers?: readonly ApiHeader[]
  description?: string
  /** JSON Schema, and an example, as texts. */
  schema?: string
  exampleRendered?: string
  data?: DefinitionNode
}
export interface ApiRequest extends ApiMessage {
  method: string
}
export interface ApiResponse extends ApiMessage {
  statusCode: string
}
export interface ApiParameter {
  name: string
  value?: string
  description: string
  type: string
  required: boolean
}
export interface ApiRoute {
  id: string
  title: string
  href: string
  request: ApiRequest
  parameters?: readonly ApiParameter[]
  responses: readonly ApiResponse[]
}
export interface ApiGroup {
  id: GroupId
  title: string
  description?: string
  routes: readonly ApiRoute[]
}
export interface ApiType extends ApiMessage {
  id: string
  title: string
}

const prefix = '/api/v1/'
const indented = (value: unknown, by: number) => `${JSON.stringify(value, null, by)}\n`
const errorType = 'MobrinError'

const { types } = contractTypes
const ofStaff = new Set(Object.keys(staffRequests))

const kinds: Record<string, Pick<ApiType, 'title' | 'description'> & { example: unknown; schema: Schema }> = {
  AllId: {
    title: 'AllId',
    description: 'Names a record by its number, its short id or its uuid: whichever you have.',
    example: 5,
    schema: { anyOf: [{ type: 'number' }, { type: 'string' }] },
  },
  ShortID: {
    title: 'ShortID',
    description: 'The short id of a record, as it stands in the addresses of the app.',
    example: 'Qm4x8T',
    schema: { type: 'string' },
  },
  ID: { title: 'ID', description: 'The number of a record.', example: 5, schema: { type: 'number' } },
}

function describeValue({ type, anyOf, enum: values, const: value }: Schema): string {
  if (value !== undefined) return JSON.stringify(value)
  if (values) return values.map(each => JSON.stringify(each)).join(' | ')
  return anyOf ? anyOf.map(describeShortly).join(' | ') : (type ?? 'any')
}
const describeShortly = (schema: Schema): string =>
  referenceIn(schema) ?? (schema.items ? `list of ${describeShortly(schema.items)}` : describeValue(schema))

function definitionOf(schema: Schema): DefinitionNode {
  const reference = referenceIn(schema)
  if (reference) return { type: 'ref', content: reference }
  const others = schema.anyOf?.filter(({ type }) => type !== 'null')
  if (others?.length === 1 && others[0]) return definitionOf(others[0])
  if (schema.type === 'array' && schema.items) return { type: 'list', content: definitionOf(schema.items) }
  if (schema.type !== 'object' || !schema.properties) return { type: 'value', content: describeValue(schema) }
  const content = Object.entries(schema.properties).map(([key, member]) => ({
    key,
    isOptional: !schema.required?.includes(key),
    value: definitionOf(member),
  }))
  return { type: 'object', content }
}

/** Made when somebody looks at it: all of them at once would take a while. */
const messageOf = (schema: Schema, makeExample = () => exampleOf(schema, types)): ApiMessage => ({
  get schema() {
    return indented(schema, 2)
  },
  get exampleRendered() {
    return indented(makeExample(), 4)
  },
  get data() {
    return definitionOf(schema)
  },
})
/** Getters stay getters. */
const withMessage = <T extends object>(record: T, message: ApiMessage): T & ApiMessage =>
  Object.defineProperties({ ...record }, Object.getOwnPropertyDescriptors(message)) as T & ApiMessage

const errorSchema: Schema = {
  type: 'object',
  properties: {
    name: { type: 'string' },
    code: { anyOf: [{ type: 'string' }, { enum: Object.values(TavrikErrorCodes).map(({ code }) => code) }] },
    statusCode: { type: 'number' },
    message: { type: 'string' },
    description: { type: 'string' },
  },
}
const json = [{ name: 'Content-Type', value: 'application/json' }]

function failure(key: ErrorKey): ApiResponse {
  const { statusCode } = TavrikErrorCodes[key]
  const error = new TavrikError(key).toRecord()
  const message = messageOf({ type: 'object', properties: { error: errorSchema }, required: ['error'] }, () => ({
    error,
  }))
  const data: DefinitionNode = {
    type: 'object',
    content: [{ key: 'error', isOptional: false, value: { type: 'ref', content: errorType } }],
  }
  return Object.defineProperty(withMessage({ statusCode: String(statusCode), headers: json }, message), 'data', {
    value: data,
  })
}

function parameterOf(name: string): ApiParameter {
  const type = /AllId$/.test(name) ? 'AllId' : 'ID'
  const words = name.replace(/(AllId|Id|UUID|Uuid)$/, '').replace(/[A-Z]/g, letter => ` ${letter.toLowerCase()}`)
  const what = type === 'AllId' ? 'AllId' : 'ID'
  return { name, value: '5', description: words ? `The ${words} ${what}` : `The ${name}`, type, required: true }
}

const queryOf = (fields: Descriptions): ApiParameter[] =>
  Object.entries(fields).map(([name, field]) => {
    const schema = schemaOf(field)
    const required = schemaOfFields({ [name]: field }).required !== undefined
    return { name, description: `In the query: ${describeShortly(schema)}`, type: '', required }
  })

/** Those that take or give files, or speak another standard. */
const fileRequests: Record<FileRequestName, { isOpenToGuests?: true; answer: string }> = {
  'GET oauth/authorize': { isOpenToGuests: true, answer: 'Leads the user to the page on which he decides.' },
  'POST oauth/token': { isOpenToGuests: true, answer: 'The token, as RFC 6749 describes it.' },
  'GET files/:fileAllId': { answer: 'The file.' },
  'GET files/:fileAllId/thumbnail': { answer: 'A small picture.' },
  'GET files/:fileAllId/convert': { answer: 'The file in the format that was asked for.' },
  'GET lists/:listAllId/ical/:icalHash': { isOpenToGuests: true, answer: 'A calendar in the iCalendar format.' },
}

function bodyOf(name: string, { body, isUpload }: Partial<RequestDescription>, schema: Schema): ApiMessage {
  if (isUpload) {
    const description = 'A form: it holds the file under "file", and what is listed here beside it.'
    return {
      headers: [{ name: 'Content-Type', value: 'multipart/form-data' }],
      description,
      data: definitionOf(schema),
    }
  }
  const example = bodies[name as DocumentedName]
  const message = messageOf(schema, () => example ?? (body ? exampleOfFields(body, types) : exampleOf(schema, types)))
  return withMessage({ headers: json }, message)
}

function routeOf(name: string, description: Partial<RequestDescription>, answer: ApiResponse): ApiRoute {
  const [method = '', path = ''] = name.split(' ')
  const inPath = [...path.matchAll(/:(\w+)/g)].map(([, parameter = '']) => parameterOf(parameter))
  const parameters = [...inPath, ...queryOf(description.query ?? {})]
  const ofBody = description.body ? schemaOfFields(description.body) : contractTypes.requests[name]?.body
  const request = ofBody ? withMessage({ method }, bodyOf(name, description, ofBody)) : { method }
  const responses = [
    answer,
    ...(ofBody || description.query ? [failure('API_VALIDATION_FAILED')] : []),
    ...(description.isOpenToGuests ? [] : [failure('UNAUTHENTICATED'), failure('FORBIDDEN')]),
    failure('NOT_FOUND'),
    failure('UNKNOWN_ERROR'),
  ]
  return {
    id: `${method} ${prefix}${path}`.toLowerCase().replace(/:/g, '').split(/[ /]+/).join('-'),
    title: placeOf(name).title,
    href: prefix + path,
    request,
    ...(parameters.length > 0 && { parameters }),
    responses,
  }
}

function answerOf(name: string): ApiResponse {
  const schema = contractTypes.requests[name]?.answer
  return !schema || schema.type === 'null'
    ? { statusCode: '200', description: 'Nothing: it is done.' }
    : withMessage({ statusCode: '200', headers: json }, messageOf(schema))
}

/** Every request that people and their programs may make. */
export const documentedRequests: readonly DocumentedName[] = [
  ...allRequests().flatMap(([name]) => (ofStaff.has(name) ? [] : [name as DocumentedName])),
  ...(Object.keys(fileRequests) as FileRequestName[]),
]

const descriptions = new Map(allRequests())
const routes = sortBy(
  documentedRequests.map(name => {
    const ofFile = fileRequests[name as FileRequestName]
    const answer = ofFile ? { statusCode: '200', description: ofFile.answer } : answerOf(name)
    return { ...placeOf(name), name, route: routeOf(name, descriptions.get(name) ?? ofFile ?? {}, answer) }
  }),
  ['position', ({ route }) => route.href],
)

const typeRecords: ApiType[] = [
  ...Object.entries(kinds).map(([id, { schema, example, ...words }]) =>
    withMessage(
      { id, ...words },
      messageOf(schema, () => example),
    ),
  ),
  withMessage(
    { id: errorType, title: 'Error' },
    messageOf(errorSchema, () => new TavrikError('UNKNOWN_ERROR').toRecord()),
  ),
  ...Object.keys(types)
    .sort()
    .map(id => withMessage({ id, title: id }, messageOf(types[id] ?? {}))),
]

export const apiDocumentationData = {
  groups: Object.entries<Group>(groups).map(
    ([id, { title, description }]): ApiGroup => ({
      id: id as GroupId,
      title,
      ...(description && { description }),
      routes: routes.flatMap(({ group, route }) => (group === id ? [route] : [])),
    }),
  ),
  types: typeRecords,
  typeLookup: Object.fromEntries(typeRecords.map(({ id }, position) => [id, position])),
} as const
