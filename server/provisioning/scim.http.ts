/**
 * SCIM 2.0: the directory of an organization makes, changes and shuts accounts and groups here. It shows the secret that an
 * administrator has made for it, and is nobody else.
 */
import { omit, pick } from 'es-toolkit'
import { readAccount } from '../accounts/people'
import { inPieces } from '../core/pieces'
import { isWrittenSafely } from '../core/structure'
import { log } from '../log'
import { defineHttp, type HttpCall } from '../routes'
import { type DirectoryResource, type Filter, keyFor, parseFilter } from './attributes'
import { type Directory, openDirectory } from './directory'
import { maxDirectoryPage, showResourceTypes, showSchemas, showServiceProvider } from './discovery'
import { changeGroup, createGroup, deleteGroup, findOwnGroups, getOwnGroup, showGroup } from './groups'
import { patch } from './patch'
import { ScimError } from './scim-error'
import { changeUser, createUser, deleteUser, findCandidateIds, getUser, showUser } from './users'

const maxBodyBytes = 2_000_000
const base = '/api/scim/v2/organizations/:organizationId'
type Call = HttpCall<`GET ${typeof base}/Users/:id`>

const respond = (body: DirectoryResource | undefined, status = 200, headers: Record<string, string> = {}) =>
  new Response(body && JSON.stringify(body), {
    status,
    headers: { ...headers, ...(body && { 'content-type': 'application/scim+json' }) },
  })

/** Directories read the errors of SCIM only. */
const answering =
  (answer: (directory: Directory, call: Call) => Response | Promise<Response>) =>
  async (call: HttpCall): Promise<Response> => {
    try {
      return await answer(openDirectory(call, Number((call as Call).path.organizationId)), call as Call)
    } catch (thrown) {
      const error = ScimError.from(thrown)
      if (error.status >= 500) log(call.name, thrown)
      return respond(error.toRecord(), error.status)
    }
  }

async function readResource({ request }: Call): Promise<DirectoryResource> {
  const refuse = (why: string) => new ScimError(400, 'invalidSyntax', why)
  const pieces: Uint8Array[] = []
  let length = 0
  for await (const piece of request.body ?? []) {
    length += piece.length
    if (length > maxBodyBytes) throw new ScimError(413, undefined, `The body has more than ${maxBodyBytes} bytes`)
    pieces.push(piece)
  }
  const body = Buffer.concat(pieces)
  if (!isWrittenSafely(body)) throw refuse('The body is nested too deeply, or holds too much')
  try {
    const resource = JSON.parse(body.toString())
    if (typeof resource === 'object' && resource !== null && !Array.isArray(resource)) return resource
  } catch {
    // It is refused below.
  }
  throw refuse('The body is no JSON object')
}

/** What always goes out. */
const always = ['schemas', 'id', 'meta']
/** `attributes` and `excludedAttributes` name whole attributes here. */
function chosen(call: Call, resource: DirectoryResource): DirectoryResource {
  const query = new URL(call.request.url).searchParams
  const named = (parameter: string) =>
    query
      .get(parameter)
      ?.split(',')
      .map(name =>
        keyFor(
          resource,
          name
            .trim()
            .replace(/^urn:.*:(?=[^:]+$)/i, '')
            .split('.')[0] ?? '',
        ),
      )
  const wanted = named('attributes')
  const unwanted = named('excludedAttributes')
  if (wanted?.length) return pick(resource, [...always, ...wanted])
  return unwanted
    ? omit(
        resource,
        unwanted.filter(name => !always.includes(name)),
      )
    : resource
}

const readNumber = (text: string | null, usual: number) => {
  const number = text === null ? usual : Number(text)
  if (!Number.isInteger(number))
    throw new ScimError(400, 'invalidValue', 'startIndex and count have to be whole numbers')
  return number
}

function* findMatching<T>(all: readonly T[], show: (one: T) => DirectoryResource, matches: Filter) {
  const found: DirectoryResource[] = []
  for (const one of all) {
    const resource = show(one)
    if (matches(resource)) found.push(resource)
    yield
  }
  return found
}

/** Reads only those of one page where nothing is filtered. */
async function list<T>(call: Call, all: readonly T[], show: (one: T) => DirectoryResource): Promise<Response> {
  const query = new URL(call.request.url).searchParams
  const startIndex = Math.max(1, readNumber(query.get('startIndex'), 1))
  const count = Math.min(Math.max(0, readNumber(query.get('count'), 100)), maxDirectoryPage)
  const filter = query.get('filter')
  const inPage = <Each>(found: readonly Each[]) => found.slice(startIndex - 1, startIndex - 1 + count)
  const found = filter ? await inPieces(call.work, findMatching(all, show, parseFilter(filter))) : undefined
  const resources = found ? inPage(found) : inPage(all).map(show)
  return respond({
    schemas: ['urn:ietf:params:scim:api:messages:2.0:ListResponse'],
    totalResults: (found ?? all).length,
    startIndex,
    itemsPerPage: resources.length,
    Resources: resources.map(each => chosen(call, each)),
  })
}
const listWhole = (call: Call, resources: readonly DirectoryResource[]) =>
  respond({
    schemas: ['urn:ietf:params:scim:api:messages:2.0:ListResponse'],
    totalResults: resources.length,
    startIndex: 1,
    itemsPerPage: resources.length,
    Resources: resources.map(each => chosen(call, each)),
  })
function findNamed(resources: readonly DirectoryResource[], id: string): Response {
  const found = resources.find(each => each.id === id)
  if (!found) throw new ScimError(404, undefined, 'There is no such description')
  return respond(found)
}

const idOf = ({ path }: Call) => String(path.id)
const created = (call: Call, resource: DirectoryResource) =>
  respond(chosen(call, resource), 201, { location: (resource.meta as { location: string }).location })

export default defineHttp({
  [`GET ${base}/ServiceProviderConfig`]: answering(({ organizationId }, call) =>
    respond(showServiceProvider(call, organizationId)),
  ),
  [`GET ${base}/ResourceTypes`]: answering(({ organizationId }, call) =>
    listWhole(call, showResourceTypes(call, organizationId)),
  ),
  [`GET ${base}/ResourceTypes/:id`]: answering(({ organizationId }, call) =>
    findNamed(showResourceTypes(call, organizationId), idOf(call)),
  ),
  [`GET ${base}/Schemas`]: answering(({ organizationId }, call) => listWhole(call, showSchemas(call, organizationId))),
  [`GET ${base}/Schemas/:id`]: answering(({ organizationId }, call) =>
    findNamed(showSchemas(call, organizationId), idOf(call)),
  ),

  [`GET ${base}/Users`]: answering((directory, call) => {
    const ids = findCandidateIds(directory, new URL(call.request.url).searchParams.get('filter') ?? '')
    return list(call, ids, id => showUser(directory, readAccount(directory.database, id) as never))
  }),
  [`POST ${base}/Users`]: answering(async (directory, call) =>
    created(call, showUser(directory, await createUser(directory, await readResource(call)))),
  ),
  [`GET ${base}/Users/:id`]: answering((directory, call) =>
    respond(chosen(call, showUser(directory, getUser(directory, idOf(call))))),
  ),
  [`PUT ${base}/Users/:id`]: answering(async (directory, call) => {
    const resource = await readResource(call)
    return respond(
      chosen(call, showUser(directory, await changeUser(directory, getUser(directory, idOf(call)), resource))),
    )
  }),
  [`PATCH ${base}/Users/:id`]: answering(async (directory, call) => {
    const body = await readResource(call)
    const account = getUser(directory, idOf(call))
    const after = await inPieces(call.work, patch(showUser(directory, account), body))
    return respond(chosen(call, showUser(directory, await changeUser(directory, account, after))))
  }),
  [`DELETE ${base}/Users/:id`]: answering(async (directory, call) => {
    await deleteUser(directory, getUser(directory, idOf(call)))
    return respond(undefined, 204)
  }),

  [`GET ${base}/Groups`]: answering((directory, call) =>
    list(call, findOwnGroups(directory), group => showGroup(directory, group)),
  ),
  [`POST ${base}/Groups`]: answering(async (directory, call) =>
    created(call, showGroup(directory, await createGroup(directory, await readResource(call)))),
  ),
  [`GET ${base}/Groups/:id`]: answering((directory, call) =>
    respond(chosen(call, showGroup(directory, getOwnGroup(directory, idOf(call))))),
  ),
  [`PUT ${base}/Groups/:id`]: answering(async (directory, call) => {
    const resource = await readResource(call)
    const group = await changeGroup(directory, getOwnGroup(directory, idOf(call)), resource)
    return respond(chosen(call, showGroup(directory, group)))
  }),
  [`PATCH ${base}/Groups/:id`]: answering(async (directory, call) => {
    const body = await readResource(call)
    const group = getOwnGroup(directory, idOf(call))
    const after = await inPieces(call.work, patch(showGroup(directory, group), body))
    return respond(chosen(call, showGroup(directory, await changeGroup(directory, group, after))))
  }),
  [`DELETE ${base}/Groups/:id`]: answering(async (directory, call) => {
    await deleteGroup(directory, getOwnGroup(directory, idOf(call)))
    return respond(undefined, 204)
  }),
})
