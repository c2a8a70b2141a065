/**
 * SCIM 2.0: the directory of an organization makes, changes and shuts accounts and groups here. It shows the secret that an
 * administrator has made for it, and is nobody else.
 */
import { omit, pick } from 'es-toolkit'
import { readAccount } from '../accounts/people'
import { inPieces } from '../core/pieces'
import { readBytes } from '../core/read-bytes'
import { isWrittenSafely } from '../core/structure'
import { log } from '../log'
import { defineHttp, type HttpCall } from '../routes'
import { type DirectoryResource, type Filter, isResource, keyFor, parseFilter } from './attributes'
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
  const makeTooLongError = () => new ScimError(413, undefined, `The body has more than ${maxBodyBytes} bytes`)
  const body = await readBytes(request.body, maxBodyBytes, makeTooLongError)
  if (!isWrittenSafely(body)) throw refuse('The body is nested too deeply, or holds too much')
  try {
    const resource = JSON.parse(body.toString())
    if (isResource(resource)) return resource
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
  return respondPage(call, resources, { startIndex, totalResults: (found ?? all).length })
}
const respondPage = (
  call: Call,
  resources: readonly DirectoryResource[],
  { startIndex = 1, totalResults = resources.length } = {},
) =>
  respond({
    schemas: ['urn:ietf:params:scim:api:messages:2.0:ListResponse'],
    totalResults,
    startIndex,
    itemsPerPage: resources.length,
    Resources: resources.map(each => chosen(call, each)),
  })
function findNamed(resources: readonly DirectoryResource[], id: string): Response {
  const found = resources.find(each => each.id === id)
  if (!found) throw new ScimError(404, undefined, 'There is no such description')
  return respond(found)
}

const idOf = ({ path }: Call) => String(path.id)

/** What the directory does with the accounts of its organization, and with its groups. */
interface Kind<Resource> {
  get(directory: Directory, id: string): Resource
  create(directory: Directory, given: DirectoryResource): Promise<Resource>
  change(directory: Directory, resource: Resource, given: DirectoryResource): Promise<Resource>
  remove(directory: Directory, resource: Resource): Promise<unknown>
  show(directory: Directory, resource: Resource): DirectoryResource
}
const routesOf = <Resource>(place: string, { get, create, change, remove, show }: Kind<Resource>) => ({
  [`POST ${place}`]: answering(async (directory, call) => {
    const made = show(directory, await create(directory, await readResource(call)))
    return respond(chosen(call, made), 201, { location: (made.meta as { location: string }).location })
  }),
  [`GET ${place}/:id`]: answering((directory, call) =>
    respond(chosen(call, show(directory, get(directory, idOf(call))))),
  ),
  [`PUT ${place}/:id`]: answering(async (directory, call) => {
    const given = await readResource(call)
    return respond(chosen(call, show(directory, await change(directory, get(directory, idOf(call)), given))))
  }),
  [`PATCH ${place}/:id`]: answering(async (directory, call) => {
    const body = await readResource(call)
    const resource = get(directory, idOf(call))
    const after = await inPieces(call.work, patch(show(directory, resource), body))
    return respond(chosen(call, show(directory, await change(directory, resource, after))))
  }),
  [`DELETE ${place}/:id`]: answering(async (directory, call) => {
    await remove(directory, get(directory, idOf(call)))
    return respond(undefined, 204)
  }),
})

export default defineHttp({
  [`GET ${base}/ServiceProviderConfig`]: answering(({ organizationId }, call) =>
    respond(showServiceProvider(call, organizationId)),
  ),
  [`GET ${base}/ResourceTypes`]: answering(({ organizationId }, call) =>
    respondPage(call, showResourceTypes(call, organizationId)),
  ),
  [`GET ${base}/ResourceTypes/:id`]: answering(({ organizationId }, call) =>
    findNamed(showResourceTypes(call, organizationId), idOf(call)),
  ),
  [`GET ${base}/Schemas`]: answering(({ organizationId }, call) =>
    respondPage(call, showSchemas(call, organizationId)),
  ),
  [`GET ${base}/Schemas/:id`]: answering(({ organizationId }, call) =>
    findNamed(showSchemas(call, organizationId), idOf(call)),
  ),

  [`GET ${base}/Users`]: answering((directory, call) => {
    const ids = findCandidateIds(directory, new URL(call.request.url).searchParams.get('filter') ?? '')
    return list(call, ids, id => showUser(directory, readAccount(directory.database, id) as never))
  }),
  ...routesOf(`${base}/Users`, {
    get: getUser,
    create: createUser,
    change: changeUser,
    remove: deleteUser,
    show: showUser,
  }),

  [`GET ${base}/Groups`]: answering((directory, call) =>
    list(call, findOwnGroups(directory), group => showGroup(directory, group)),
  ),
  ...routesOf(`${base}/Groups`, {
    get: getOwnGroup,
    create: createGroup,
    change: changeGroup,
    remove: deleteGroup,
    show: showGroup,
  }),
})
