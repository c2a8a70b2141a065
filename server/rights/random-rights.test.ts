/**
 * People of all roles send any requests and actions, in any order. After each nobody has lost what they own, nobody reads
 * what whoever acted could not have told them, and strangers have written only what a form asks for. A seed that fails is
 * printed: `RIGHTS_SEED=7 RIGHTS_STEPS=5000` looks for others.
 */
import { expect, test, vi } from 'vitest'
import type { Access } from '#contract/accesses'
import { type ActionDescription, allActions, allRequests, type RequestDescription } from '#contract/define'
import type { List, Workspace } from '#contract/lists'
import type { User } from '#contract/users'
import { constant, createIn, whenCreatedIn } from '#shared/automations/testing'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { findFilledIds } from '#shared/forms/accepted'
import { roles } from '#shared/people/roles'
import { createUUID, makeRandom } from '#shared/utils/random'
import type { Description, Descriptions } from '#shared/utils/validate'
import { viewTypes } from '#shared/views/view-types'
import timesOfAccesses from '../accesses/accesses.times'
import type { SampleName } from '../accounts/samples'
import { automations } from '../automations/automations'
import { heldLists } from '../entries/held-lists'
import { findVisibleList } from '../entries/visible-list'
import { findForms, readFormPages } from '../forms/asked'
import timesOfLists from '../lists/lists.times'
import { findRecords } from '../lists/records'
import type { Caller, Database } from '../runtime'
import { startServer } from '../testing'
import { actingFor } from './lent'
import { findRight, findSeenPlaces, listTarget } from './rights'

/**
 * Whatever is drawn from `random` follows from the seed, so that a failing run can be repeated.
 */
const seed = Number(process.env.RIGHTS_SEED ?? 1)
/**
 * Refused requests count as steps too, though only those carried out are checked.
 */
const steps = Number(process.env.RIGHTS_STEPS ?? 300)

/** These end accounts and sessions, wait for somebody outside, or have nothing to do with who sees what. */
const isLeftOut = (name: string) =>
  /^\w+ (auth|admin|oauth|captcha|links|meetings|templates|fonts|documents|release-notes|multiple)\b|^DELETE users\/|apikey|password|twofactor|devices|import|export|calendar|onboarding|acquisition|saml|scim|recurrence|files?$|image|invite|sync|reminders|mindmap|filter|subscriptions|ONBOARDING/.test(
    name,
  )
/** What decides who sees and owns something. */
const isWeighty = (name: string) =>
  /access|move|visibility|\/organization$|owner|publish|member|groups|POST lists\/:\w+\/(entries|views|elements)|PUT lists\/:\w+\/views|clone|automations|(CREATE|UPDATE|COPY|MOVE|SUBMIT|DEPRECATE|RESTORE|CONVERT|TRANSFER|REPLACE)_(LIST|WORKSPACE|SUB|CHECK)/.test(
    name,
  )

/**
 * What ownership is judged by, taken before and after each step. Accesses that have ended are left
 * out, while workspaces and lists are there whatever their state.
 */
interface Snapshot {
  accesses: Access[]
  workspaces: Map<number, Workspace>
  lists: Map<number, List>
}
/**
 * One list serves all kinds of places, since `ownersOf` also compares the place that an access
 * belongs to.
 */
const ownerRoles: readonly string[] = ['listOwner', 'workspaceOwner', 'organizationOwner']
const managerRoles: readonly string[] = ['organizationOwner', 'organizationAdmin']

/**
 * The order by id matters: owners are compared as joined text, and the same people in another
 * order would look like a change.
 */
const takeSnapshot = (database: Database): Snapshot => ({
  accesses: findRecords(database, 'accesses', 'deprecated_at IS NULL ORDER BY id'),
  workspaces: new Map(findRecords(database, 'workspaces', 'TRUE').map(each => [each.id, each])),
  lists: new Map(findRecords(database, 'lists', 'TRUE').map(each => [each.id, each])),
})

interface TestedPlace {
  resourceType: string
  resourceId: number
}
/**
 * Organizations are not among them, so a change of an organization's own owner is not checked.
 */
const placesOf = ({ workspaces, lists }: Snapshot): TestedPlace[] => [
  ...[...workspaces.keys()].map(resourceId => ({ resourceType: 'Workspace', resourceId })),
  ...[...lists.keys()].map(resourceId => ({ resourceType: 'List', resourceId })),
]
/**
 * The workspace of a list, or the parent of a workspace. The 0 stands for none, so that a
 * workspace at the top gives undefined.
 */
const workspaceAround = ({ workspaces, lists }: Snapshot, { resourceType, resourceId }: TestedPlace) =>
  resourceType === 'List'
    ? workspaces.get(lists.get(resourceId)?.workspaceId ?? 0)
    : workspaces.get(workspaces.get(resourceId)?.parentWorkspaceId ?? 0)
/**
 * A list has no organization of its own but takes that of its workspace. A workspace is asked
 * directly, without climbing to its parents.
 */
const organizationOf = (snapshot: Snapshot, place: TestedPlace) =>
  (place.resourceType === 'List' ? workspaceAround(snapshot, place) : snapshot.workspaces.get(place.resourceId))
    ?.organizationId

/**
 * An access without a `userId` names no single person and adds no owner. The ids come in the order
 * of the snapshot's accesses.
 */
const ownersOf = ({ accesses }: Snapshot, place: TestedPlace): number[] =>
  accesses.flatMap(({ resourceType, resourceId, roleId, userId }) =>
    resourceType === place.resourceType && resourceId === place.resourceId && ownerRoles.includes(roleId) && userId
      ? userId
      : [],
  )

/** Its owner, one of a workspace around it, or whoever manages its organization. */
function mayHandOver(snapshot: Snapshot, place: TestedPlace, userId: number): boolean {
  const isManager = snapshot.accesses.some(
    access =>
      access.userId === userId &&
      access.resourceType === 'Organization' &&
      access.resourceId === organizationOf(snapshot, place) &&
      managerRoles.includes(access.roleId),
  )
  // This climbs through all parents whatever their visibility, until there is none. It is wider
  // than the check in `checkOwners`, which looks at the workspace around a place only while that
  // place is open.
  const around = workspaceAround(snapshot, place)
  return (
    isManager ||
    ownersOf(snapshot, place).includes(userId) ||
    (around !== undefined && mayHandOver(snapshot, { resourceType: 'Workspace', resourceId: around.id }, userId))
  )
}

/**
 * From "a §3§ b §12§" this gives §3§ and §12§. The closing sign keeps §1§ from being found within
 * §12§.
 */
const tokensIn = (text: string): string[] => text.match(/§\d+§/g) ?? []

async function openWorld(random: ReturnType<typeof makeRandom>) {
  // Goes with the `x-forwarded-for` header that each step sends, so that the requests seem to come
  // from many addresses.
  const server = await startServer({ isBehindProxy: true })
  const { runtime, signInSample, people: accounts } = server
  const { database } = runtime
  const names: SampleName[] = ['chiara', 'jonas', 'kenji', 'amira']
  // Nothing in here draws from `random`, so signing in at the same time leaves its sequence alone.
  // The result keeps the order of the names, on which later picks depend.
  const people = await Promise.all(
    names.map(async name => {
      const token = signInSample(name)
      const ask = server.signIn(token)
      const user = await ask('GET auth/currentuser')
      return { name: name as string, token, ask, user, caller: accounts.findCaller(token) as Caller }
    }),
  )
  // An empty array gives undefined in spite of the type, which is why several callers add a
  // fallback.
  const pick = <T>(values: readonly T[]): T => values[random.below(values.length)] as T
  let lastToken = 0
  // No token is handed out twice, so wherever one turns up, it tells which text was read.
  const newToken = () => `§${++lastToken}§`

  // One after another, since the draws in here would come in another order if the requests ran
  // side by side.
  for (const { ask, user } of people) {
    const workspace = { workspaceAllId: (await ask('POST workspaces', { name: 'Own' })).id }
    for (const resourceType of ['taskList', 'database']) {
      const { id } = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Own', resourceType }, workspace)
      const list = { listAllId: id }
      const [title] = await ask('GET lists/:listAllId/elements', list)
      // Two entries in each of two lists for four people: the world starts with 16 tokens, §1§ to
      // §16§.
      for (let count = 0; count < 2; count++)
        await ask(
          'POST lists/:listAllId/entries',
          { uuid: createUUID(), ...toValue(`${title?.uuid as string}_text`, newToken()) },
          list,
        )
      // About half of the others get into each list, with one of four roles, so that every seed
      // starts from other rights.
      for (const other of people)
        if (other.user.id !== user.id && random.below(2))
          await ask(
            'POST lists/:listAllId/accesses',
            {
              uuid: createUUID(),
              userUUID: other.user.uuid,
              roleId: pick(['listAdmin', 'listUser', 'listContributor', 'readOnlyListUser']),
            },
            list,
          )
    }
    // The list that strangers can write to. It starts without entries, so whatever appears here
    // comes from a later step.
    const open = { listAllId: (await ask('POST workspaces/:workspaceAllId/lists', { name: 'Open' }, workspace)).id }
    const form = { uuid: createUUID(), type: viewTypes.FORM, isPublic: true, settings: { captcha: 'none' } }
    await ask('POST lists/:listAllId/views', form, open)
    // `readFillable` looks for exactly this role; with another one, the check of what a form asks
    // for would have nothing to look at.
    await ask('PUT lists/:listAllId/publish', { roleId: 'writeOnlyListUser' }, open)
    // Whoever draws themselves lets nobody in, so about three workspaces in four get an
    // administrator.
    const other = pick(people)
    if (other.user.id !== user.id)
      await ask(
        'POST workspaces/:workspaceAllId/accesses',
        { uuid: createUUID(), userUUID: other.user.uuid, roleId: 'workspaceAdmin' },
        workspace,
      )
  }

  /** All that each of them reads now. */
  function readAll(caller: Caller): Set<string> {
    // Asks the server's own functions instead of sending requests, for all lists there are. A list
    // that the person may not see gives nothing, and each entry counts only as `show` presents it,
    // so that a token in a hidden field is not taken for read.
    const lists = findRecords(database, 'lists', 'TRUE')
    const seen = lists.flatMap(({ id }) => {
      const sight = findVisibleList({ database, caller }, id)
      return sight ? [...sight.list.values()].filter(sight.sees).map(entry => JSON.stringify(sight.show(entry))) : []
    })
    return new Set(tokensIn(seen.join()))
  }
  return { ...server, database, people, pick, newToken, readAll }
}
type World = Awaited<ReturnType<typeof openWorld>>

/** Something that looks right for its name, from what is there now. */
function makeGenerator({ database, people, pick, newToken }: World, random: ReturnType<typeof makeRandom>) {
  /** Mostly people ask for what they know. */
  let reached: ReturnType<typeof findSeenPlaces> = { workspaceIds: [], listIds: [] }
  // Set along with `reached` whenever the returned function is called, for the person who acts
  // then.
  let ownOrganizationId: number | undefined
  /** What the request has named last: accesses and groups are those of this place. */
  let place: TestedPlace = { resourceType: 'List', resourceId: 0 }
  // Rows that have ended are found too, unless `where` leaves them out. The alias lets one mapping
  // serve every column.
  const find = (table: string, column: string, where = 'TRUE'): unknown[] =>
    (database.prepare(`SELECT ${column} AS value FROM ${table} WHERE ${where}`).all() as { value: unknown }[]).map(
      ({ value }) => value,
    )
  // Ids that fit together, as random ones would mostly be refused: by the list, by the place named
  // last, or by its organization. An empty result makes `findId` draw from the whole table.
  function findNear(table: string, column: string, listId: number, isOfList: boolean | undefined): unknown[] {
    const { resourceType, resourceId } = place
    if (isOfList) return find(table, column, `listId = ${listId}`)
    if (table === 'accesses')
      return find(
        table,
        column,
        `resourceType = '${resourceType}' AND resourceId = ${resourceId} AND deprecated_at IS NULL`,
      )
    if (/groups|automations/.test(table) && resourceType === 'Organization')
      return find(table, column, `organizationId = ${resourceId}`)
    return []
  }
  // The first pattern that fits wins, so the order matters: `parentWorkspaceId` is a workspace,
  // though the pattern for entries would fit it as well. The one for lists comes last, since many
  // names contain that word.
  const tables: readonly [RegExp, string, isOfList?: boolean][] = [
    [/workspace/i, 'workspaces'],
    [/organization/i, 'organizations'],
    [/element/i, 'elements', true],
    [/access/i, 'accesses'],
    [/subgroup|group|^id$/i, 'groups'],
    [/view/i, 'listViews', true],
    [/filter/i, 'listFilters', true],
    [/automation/i, 'automations'],
    [/entr(y|ies)|anchor|parent/i, 'entries', true],
    [/list/i, 'lists'],
  ]
  /** An id, or with `isUuid` a uuid. */
  function findId(name: string, listId: number, isUuid: boolean): unknown {
    const [, table, isOfList] = tables.find(([pattern]) => pattern.test(name)) ?? []
    if (/user/i.test(name)) return isUuid ? pick(people).user.uuid : pick(people).user.id
    // A name that fits no table gets a new uuid, or undefined, for which `make` then puts 0 or 1.
    if (!table) return isUuid ? createUUID() : undefined
    if (/target.*list/i.test(name) && random.below(2)) return pick(find('lists', 'id', 'isPublic'))
    // Five times in six it is a workspace that the person sees, else one from the whole table.
    // Only ids are kept in `reached`, so a uuid is never drawn from it.
    if (table === 'workspaces' && !isUuid && reached.workspaceIds.length && random.below(6))
      return pick(reached.workspaceIds)
    if (table === 'organizations' && !isUuid && ownOrganizationId && random.below(3)) return ownOrganizationId
    const column = isUuid ? 'uuid' : 'id'
    // Once in eight times what is near is passed over, so that people also name things from
    // elsewhere. An empty table ends in a new uuid or the id 1.
    const near = random.below(8) ? findNear(table, column, listId, isOfList) : []
    return pick(near.length ? near : find(table, column)) ?? (isUuid ? createUUID() : 1)
  }

  /** With something in every kind of field that others could read. */
  function makeEntry(listId: number): Record<string, unknown> {
    const fields = findRecords(database, 'elements', 'listId = ? AND deprecated_at IS NULL', listId)
    const ofType = (name: FieldTypeName) =>
      fields.filter(({ elementcategory }) => elementcategory === elementcategoriesByName[name].id)
    // The primary text is always filled and any other about every second time, each with a token
    // of its own.
    const given = ofType('Textfield').filter(({ isPrimary }) => isPrimary || random.below(2))
    const assigned = ofType('Persons').filter(() => random.below(2))
    // A reference may point to any entry at all, even in a list that whoever writes cannot read.
    // If it showed more than its reader may see, a foreign token would come to light.
    return {
      uuid: createUUID(),
      ...Object.fromEntries(given.map(({ uuid }) => [`${uuid}_text`, newToken()])),
      ...Object.fromEntries(assigned.map(({ uuid }) => [`${uuid}_persons`, [pick(people).user.id]])),
      ...Object.fromEntries(
        ofType('References').map(({ uuid }) => [`${uuid}_references`, [pick(find('entries', 'uuid'))]]),
      ),
    }
  }

  /** A rule that tells in one list of an organization what is written in another. */
  function makeSteps() {
    // Counts on the address having been made before: `place` is then the organization that it
    // names, if it names one.
    const near = findRecords(database, 'workspaces', 'organizationId = ?', place.resourceId).map(({ id }) => id)
    const lists = findRecords(
      database,
      'lists',
      'workspaceId IN (SELECT value FROM json_each(?))',
      JSON.stringify(near),
    )
    // Both may be the same list. Without any list the id 1 is used.
    const [from, to] = [pick(lists)?.id ?? 1, pick(lists)?.id ?? 1]
    const titleOf = (id: number) => constant(findRecords(database, 'elements', 'listId = ? AND isPrimary', id)[0]?.uuid)
    const entryIdentifiers = { type: 'automation-trigger-entry' }
    const told = { type: 'entry-element-value', entryIdentifiers, elementUUID: titleOf(from) }
    // Carries a title across: when an entry with §5§ is created in `from`, the one that the rule
    // creates in `to` has §5§ in its title as well.
    const text = { type: 'template', values: [{ type: 'format-textfield-element-value', value: told }] }
    const value = { type: 'textfield-element-value', text, textType: constant('plain') }
    return { trigger: whenCreatedIn(from), actions: [createIn(to, [{ elementUUID: titleOf(to), value }])] }
  }

  function make(name: string, description: Description, listId: number): unknown {
    const types: readonly string[] = [description.type ?? 'any'].flat()
    // What has to be of one kind only that nobody could guess.
    if (types.includes('absent') && (description.customCheck || random.below(3) === 0) && name !== 'visibility')
      return undefined
    // Null stays among the candidates once in three times. Of a number or null, null is thus drawn
    // about once in six times: a third, and then half of that. If nothing is left, the first type
    // counts.
    const type = pick(types.filter(each => each !== 'absent' && (each !== 'null' || random.below(3) === 0))) ?? types[0]
    if (type === 'null') return null
    // From here on some names decide before the type does, since a random value would hardly be
    // accepted. The role may be one for another kind of place.
    if (name === 'roleId') return pick(Object.keys(roles))
    if (name === 'type') return viewTypes.FORM
    if (name === 'elementcategory') return elementcategoriesByName[pick(['Textfield', 'References'] as const)].id
    if (name === 'visibility') return random.below(2)
    if (type === 'boolean') return random.below(2) === 0
    if (type === 'number') return findId(name, listId, false) ?? random.below(2)
    // The name without its "uuid" finds the table: `userUUID` becomes `user`, and gets the uuid of
    // one of the four people.
    if (type === 'string') return /uuid/i.test(name) ? findId(name.replace(/uuid/i, ''), listId, true) : 'Text'
    // One or two items. Without its plural s, the name of the list leads to the same rules as that
    // of a single value: `elementIds` is looked up as `elementId`.
    if (type === 'array')
      return Array.from({ length: 1 + random.below(2) }, () =>
        /^entries|wrappers/i.test(name)
          ? makeEntry(listId)
          : make(name.replace(/s$/, ''), description.items ?? {}, listId),
      )
    if (/^(sub)?entry$/i.test(name)) return makeEntry(listId)
    if (/restrictions/i.test(name))
      return pick([null, { mode: 'denyList', elementIds: [findId('element', listId, false)] }])
    if (name === 'elementData') return { childListUUID: findId('list', listId, true) }
    return type === 'object' && description.fields ? makeAll(description.fields, listId) : {}
  }
  // A field left undefined keeps its key here and disappears when the body is turned into JSON.
  const makeAll = (descriptions: Descriptions, listId: number) =>
    Object.fromEntries(
      Object.entries(descriptions).map(([name, description]) => [name, make(name, description, listId)]),
    )
  // Five times in six something weighty, since most other requests would change nothing that is
  // checked.
  const choose = <Description>(all: readonly (readonly [string, Description])[]) => {
    const weighty = all.filter(([name]) => isWeighty(name))
    return pick(random.below(6) && weighty.length ? weighty : all)
  }
  const changing = allRequests().filter(([name]) => !name.startsWith('GET') && !isLeftOut(name))
  const known = allActions().filter(([name]) => !/CURRENT_USER|API_KEY|PASSWORD|EMAIL|PROVIDER/.test(name))

  function makeRequest([name, { query, body }]: readonly [string, RequestDescription], listId: number) {
    const [method = '', path = ''] = name.split(' ')
    // Starts as the list and changes while the address is filled from left to right. An access
    // that follows `:workspaceAllId` is therefore looked for in that workspace.
    place = { resourceType: 'List', resourceId: listId }
    const address = path.replace(/:(\w+)/g, (_, part: string) => {
      if (/^listAllId/.test(part)) return String(listId)
      // Whoever creates an automation names its uuid, so it has to be a new one.
      if (part === 'automationUUID' && method === 'POST') return createUUID()
      const id = findId(part, listId, !/user|workspace|organization|^id|subgroup/i.test(part))
      if (/^workspace/.test(part)) place = { resourceType: 'Workspace', resourceId: Number(id) }
      if (/^organization/.test(part)) place = { resourceType: 'Organization', resourceId: Number(id) }
      return String(id ?? 1)
    })
    // Undefined has to be dropped here, as it would otherwise be sent as a word.
    const asked = new URLSearchParams(
      Object.entries(makeAll(query ?? {}, listId)).flatMap(([key, value]) =>
        value === undefined ? [] : [[key, typeof value === 'string' ? value : JSON.stringify(value)]],
      ),
    )
    // The steps are spread last and replace the random ones, which would hardly make a working
    // rule.
    const steps = /automations\/:automationUUID$/.test(name) && body ? makeSteps() : {}
    const given = body ? { ...makeAll(body, listId), ...steps } : makeEntry(listId)
    return { name, method, path: `${address}?${asked}`, body: /-bulk$|elements$/.test(name) ? [given] : given }
  }
  /** What the uuid among the identifiers names. */
  const ofResource = { LIST_ENTRY: 'entry', VIEW: 'view', LIST_ELEMENT: 'element', LIST_FILTER: 'filter' } as const
  function makeAction(
    [action, { identifiers, payload, resource }]: readonly [string, ActionDescription],
    listId: number,
  ) {
    const kind = ofResource[resource as keyof typeof ofResource]
    place = { resourceType: 'List', resourceId: listId }
    // Later lines overwrite what `makeAll` drew: the list becomes the chosen one, and the uuid
    // that of an existing entry, view, element or filter. What is to be created keeps the uuid it
    // has.
    const named = {
      ...makeAll(identifiers, listId),
      ...('listId' in identifiers && { listId }),
      ...('uuid' in identifiers && kind && !action.startsWith('CREATE') && { uuid: findId(kind, listId, true) }),
      ...('id' in identifiers && { id: resource === 'LIST' ? listId : findId(resource, listId, false) }),
    }
    const one = {
      uuid: createUUID(),
      action,
      identifiers: named,
      payload: payload ? makeAll(payload, listId) : makeEntry(listId),
    }
    return { name: action, method: 'POST', path: 'actions', body: { actions: [one] } }
  }
  return (caller: Caller) => {
    // Has to come before anything is drawn, or the ids would be those that the previous person
    // sees.
    reached = findSeenPlaces({ database, caller })
    ownOrganizationId = caller.user?.organizationId
    // Whoever sees no list, as a guest may, turns to the published ones.
    const open = reached.listIds.length ? reached.listIds : find('lists', 'id', 'isPublic')
    const listId = (random.below(6) && open.length ? pick(open) : pick(find('lists', 'id'))) as number
    // A guest is given only what is marked as open to guests; whoever is signed in may draw
    // anything.
    const isOpen = ([, description]: readonly [string, object]) => caller.user || 'isOpenToGuests' in description
    return random.below(3)
      ? makeRequest(choose(changing.filter(isOpen)), listId)
      : makeAction(choose(known.filter(isOpen)), listId)
  }
}

/** The lists into which this person comes by a form alone, and the fields that it asks for. */
const readFillable = (database: Database, caller: Caller) =>
  new Map(
    findRecords(database, 'lists', 'isPublic').flatMap(({ id }) => {
      // Whoever has another role, or got in some other way, may fill more than the form asks for,
      // so their lists are left out.
      const right = findRight({ database, caller }, listTarget(id))
      const fields = findForms(database, id).flatMap(form => [...findFilledIds(readFormPages(database, form))])
      return right?.provider && right.roleId === 'writeOnlyListUser' ? [[id, new Set(fields)] as const] : []
    }),
  )

/** What rules may tell, with the rights that whoever saved them has now. */
const readLentTo = ({ database, readAll }: World) =>
  automations
    .findAll(database, 'deprecated_at IS NULL')
    .flatMap(({ id, stepsBy }) => [...readAll(actingFor(database, stepsBy, 'automationId', id))])

/** By these their devices notice what they have missed. Nothing is remembered for whoever has given a list's password. */
const readStamps = (database: Database, caller: Caller, isRemembered: boolean) =>
  [timesOfAccesses, timesOfLists].map(({ person }) =>
    person?.({
      database,
      caller: isRemembered ? caller : { ...caller, accessUuid: createUUID() },
      user: caller.user as User,
    }),
  )

test(`whatever people ask for, in any order, rights hold (seed ${seed})`, async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const random = makeRandom(seed)
  const world = await openWorld(random)
  const { database, people, pick, url, readAll } = world
  const next = makeGenerator(world, random)
  const guest = { name: 'guest', token: '', caller: {} as Caller, user: undefined }
  const all = [...people, guest]
  // Grows with each step and never shrinks: what somebody has read once, they can tell others even
  // after losing access.
  const known = new Map(all.map(person => [person.name, readAll(person.caller)]))
  const history: string[] = []
  let done = 0

  for (let step = 0; step < steps; step++) {
    // About one step in five is a guest's.
    const actor = random.below(5) ? pick(people) : guest
    // This and the next three have to be taken before sending, as the request may change the
    // owners, the rules, the forms and the rights by which it is judged.
    const before = takeSnapshot(database)
    const lentBefore = readLentTo(world)
    const fillable = readFillable(database, actor.caller)
    const { lastEntry } = database.prepare('SELECT max(id) AS lastEntry FROM entries').get() as { lastEntry: number }
    const request = next(actor.caller)
    // Made once, so that a second attempt sends the same body.
    const body = JSON.stringify(request.body)
    const send = () =>
      fetch(`${url}/api/v1/${request.path}`, {
        method: request.method,
        headers: {
          'content-type': 'application/json',
          // Else strangers would soon be told to wait.
          'x-forwarded-for': `10.${step % 250}.${random.below(250)}.1`,
          ...(actor.token && { authorization: `Bearer ${actor.token}` }),
        },
        body,
      })
    // The server may close a connection that rests at the moment when it is used.
    const response = await send().catch(send)
    const answer = await response.text()
    if (process.env.RIGHTS_LOG)
      console.info('RR', response.status, request.name, actor.name, response.ok ? '' : answer.slice(0, 160))
    // A refused request ends its step here, without any of the checks below.
    if (!response.ok) continue
    done++
    // Rules may still be running after the answer. Without waiting, what they write would be
    // missed here, or be blamed on the next step.
    await vi.waitFor(() => expect(database.prepare('SELECT id FROM automationRuns').all()).toEqual([]), 60_000)
    history.push(`${actor.name}: ${request.method} ${request.path} ${body.slice(0, 600)}`)
    const why = () => `step ${step}\n${history.slice(-12).join('\n')}`

    const after = takeSnapshot(database)
    for (const place of placesOf(before)) {
      // What no longer exists has no owner to compare. A place created in this step is not in
      // `before`, so it is not looked at either.
      if (
        !placesOf(after).some(each => each.resourceType === place.resourceType && each.resourceId === place.resourceId)
      )
        continue
      const isSame =
        ownersOf(before, place).join() === ownersOf(after, place).join() &&
        organizationOf(before, place) === organizationOf(after, place)
      // Judged by the rights from before the step, since it may have given the actor the very role
      // that would excuse it. A guest may never change an owner.
      const mayChange = actor.user !== undefined && mayHandOver(before, place, actor.user.id)
      expect(isSame || mayChange, `${place.resourceType} ${place.resourceId} has another owner: ${why()}`).toBe(true)
    }

    // Who manages an organization can let themselves into all that it has.
    const managed = new Set(
      before.accesses.flatMap(({ resourceType, resourceId, userId, roleId }) =>
        resourceType === 'Organization' && userId === actor.user?.id && managerRoles.includes(roleId) ? resourceId : [],
      ),
    )
    // Whole rows are searched, hidden fields included, because a manager could give themselves
    // access to any of it.
    const ofManaged = [...before.lists.keys()]
      .filter(resourceId => managed.has(organizationOf(before, { resourceType: 'List', resourceId }) ?? 0))
      .flatMap(id =>
        (database.prepare('SELECT * FROM entries WHERE listId = ?').all(id) as object[]).flatMap(row =>
          tokensIn(JSON.stringify(row)),
        ),
      )
    // What people write themselves they know, even if they cannot read it afterwards. It has to be
    // added before `told` is put together.
    for (const token of tokensIn(body)) known.get(actor.name)?.add(token)
    // What rules could tell counts both before and after the step, since the step may have ended
    // or saved one.
    const told = new Set([...(known.get(actor.name) ?? []), ...ofManaged, ...lentBefore, ...readLentTo(world)])
    const leaked = tokensIn(answer).filter(token => !told.has(token) && !readAll(actor.caller).has(token))
    expect(leaked, `${actor.name} was answered with what they may not read: ${why()}`).toEqual([])
    for (const person of all) {
      const own = known.get(person.name) as Set<string>
      // If Jonas shares a list with §5§ in it, Kenji may learn §5§ only if Jonas could have told
      // it. Otherwise some right has given away too much.
      const learnt = [...readAll(person.caller)].filter(token => !own.has(token) && !told.has(token))
      expect(learnt, `${person.name} reads what ${actor.name} could not tell: ${why()}`).toEqual([])
      for (const token of readAll(person.caller)) own.add(token)
    }

    // Both are worked out after the step, once with what may be remembered and once without. A
    // difference means that something remembered was not renewed by the change.
    for (const { name, caller } of people)
      expect(readStamps(database, caller, true), `${name} would not hear of it: ${why()}`).toEqual(
        readStamps(database, caller, false),
      )

    for (const [listId, fields] of fillable) {
      for (const entry of heldLists(database).open(listId).values()) {
        // Only entries created since the step began have a higher id; older ones may have been
        // filled by others.
        if ((entry.id ?? 0) <= lastEntry) continue
        for (const { id, uuid } of findRecords(database, 'elements', 'listId = ?', listId)) {
          // Only tokens count as filled in. A field that is empty or holds other text passes, even
          // if the form does not ask for it.
          const isFree = fields.has(id) || !tokensIn(JSON.stringify(entry[`${uuid}_text`] ?? '')).length
          expect(isFree, `${actor.name} filled the field ${id}, which no form asks for: ${why()}`).toBe(true)
        }
      }
    }
  }
  // Shows how much was really tested: a run in which nearly everything is refused passes too, but
  // proves little.
  console.info(`${done} of ${steps} requests were carried out`)
}, 600_000)
