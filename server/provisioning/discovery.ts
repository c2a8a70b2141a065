/** What a directory can learn of this service before it begins. */
import { originOf } from '../accounts/links'
import type { AnyCall } from '../routes'
import type { DirectoryResource } from './attributes'
import { groupSchema } from './groups'
import { userSchema } from './users'

export const maxDirectoryPage = 200

const core = 'urn:ietf:params:scim:schemas:core:2.0'
interface Attribute {
  name: string
  description: string
  type?: 'string' | 'boolean' | 'complex' | 'reference'
  subAttributes?: Attribute[]
  multiValued?: boolean
  required?: boolean
  mutability?: 'readOnly' | 'readWrite' | 'immutable'
  uniqueness?: 'none' | 'server'
  referenceTypes?: string[]
}
const describe = ({
  subAttributes,
  type = subAttributes ? 'complex' : 'string',
  ...given
}: Attribute): DirectoryResource => ({
  type,
  multiValued: false,
  required: false,
  caseExact: type === 'reference',
  mutability: 'readWrite',
  returned: 'default',
  uniqueness: 'none',
  ...given,
  ...(subAttributes && { subAttributes: subAttributes.map(describe) }),
})

const membership = (name: string, description: string, mutability: 'readOnly' | 'immutable'): Attribute => ({
  name,
  description,
  multiValued: true,
  mutability: mutability === 'immutable' ? 'readWrite' : 'readOnly',
  subAttributes: [
    { name: 'value', description: 'The identifier', mutability },
    {
      name: '$ref',
      description: 'Where it is found',
      type: 'reference',
      referenceTypes: ['User', 'Group'],
      mutability,
    },
    { name: 'display', description: 'The name', mutability: 'readOnly' },
    { name: 'type', description: 'What kind of member it is', mutability },
  ],
})
const attributes: Readonly<Record<string, { name: string; attributes: Attribute[] }>> = {
  [userSchema]: {
    name: 'User',
    attributes: [
      { name: 'userName', description: 'How the directory names the person', required: true, uniqueness: 'server' },
      {
        name: 'name',
        description: 'The parts of the name',
        subAttributes: [
          { name: 'formatted', description: 'The whole name' },
          { name: 'familyName', description: 'The family name' },
          { name: 'givenName', description: 'The given name' },
        ],
      },
      { name: 'displayName', description: 'The name that others see' },
      { name: 'active', description: 'Whether the person gets in', type: 'boolean' },
      {
        name: 'emails',
        description: 'The addresses of the person',
        multiValued: true,
        subAttributes: [
          { name: 'value', description: 'The address' },
          { name: 'type', description: 'What the address is for' },
          { name: 'primary', description: 'Whether mails go there', type: 'boolean' },
        ],
      },
      membership('groups', 'The groups in which the person is', 'readOnly'),
    ],
  },
  [groupSchema]: {
    name: 'Group',
    attributes: [
      { name: 'displayName', description: 'The name of the group', required: true },
      membership('members', 'The people and groups in it', 'immutable'),
    ],
  },
}

const baseOf = (call: AnyCall, organizationId: number) =>
  `${originOf(call)}/api/scim/v2/organizations/${organizationId}`

export const showSchemas = (call: AnyCall, organizationId: number): DirectoryResource[] =>
  Object.entries(attributes).map(([id, schema]) => ({
    schemas: [`${core}:Schema`],
    id,
    name: schema.name,
    attributes: schema.attributes.map(describe),
    meta: { resourceType: 'Schema', location: `${baseOf(call, organizationId)}/Schemas/${id}` },
  }))

export const showResourceTypes = (call: AnyCall, organizationId: number): DirectoryResource[] =>
  Object.entries(attributes).map(([schema, { name }]) => ({
    schemas: [`${core}:ResourceType`],
    id: name,
    name,
    endpoint: `/${name}s`,
    schema,
    meta: { resourceType: 'ResourceType', location: `${baseOf(call, organizationId)}/ResourceTypes/${name}` },
  }))

export const showServiceProvider = (call: AnyCall, organizationId: number): DirectoryResource => ({
  schemas: [`${core}:ServiceProviderConfig`],
  patch: { supported: true },
  bulk: { supported: false, maxOperations: 0, maxPayloadSize: 0 },
  filter: { supported: true, maxResults: maxDirectoryPage },
  changePassword: { supported: false },
  sort: { supported: false },
  etag: { supported: false },
  authenticationSchemes: [
    {
      type: 'oauthbearertoken',
      name: 'Bearer token',
      description: 'The secret that an administrator of the organization has made',
      primary: true,
    },
  ],
  meta: {
    resourceType: 'ServiceProviderConfig',
    location: `${baseOf(call, organizationId)}/ServiceProviderConfig`,
  },
})
