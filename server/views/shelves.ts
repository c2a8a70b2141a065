/**
 * Views and filters lie on shelves: one in each list and workspace, and one that is a person's own. All go by the same
 * rules.
 * What is private only its maker sees. What somebody made they may change and archive, whatever their role has become.
 */
import { omit } from 'es-toolkit'
import type { AllId, Resources } from '#contract/define'
import type { ListView, UserView, WorkspaceView } from '#contract/views'
import { TavrikError } from '#shared/errors/errors'
import type { Permission } from '#shared/people/roles'
import { isSeenBy } from '#shared/views/order'
import { viewTypes } from '#shared/views/view-types'
import type { Database, ResourceChange } from '../action'
import { columnOfAllId, type Table, table } from '../core/table'
import { mayOnlyWrite } from '../forms/asked'
import {
  type AccessTarget,
  findRight,
  listTarget,
  permits,
  type ReadContext,
  requireRight,
  type WriteContext,
  workspaceTarget,
} from '../rights/rights'
import { blurHiddenTerms, keepHiddenTerms } from './hidden-terms'
import { listFilterTable, listViewTable, shelfColumns } from './records'

export type ShelfResource = 'VIEW' | 'WORKSPACE_VIEW' | 'USER_VIEW' | 'LIST_FILTER'
type Verb = 'get' | 'create' | 'update' | 'reorder' | 'deprecate'

export interface Shelf<Name extends ShelfResource> {
  resource: Name
  table: Table<Resources[Name]>
  owner: 'listId' | 'workspaceId' | 'userId'
  order: string
  /** Absent on a person's own. */
  rights?: { placeOf(id: number): AccessTarget; permissionTo(verb: Verb): Permission }
}

const order = 'sortOrder, uuid'

export const listViews: Shelf<'VIEW'> = {
  resource: 'VIEW',
  table: listViewTable,
  owner: 'listId',
  order,
  rights: { placeOf: listTarget, permissionTo: verb => `${verb}ListViews` },
}
export const workspaceViews: Shelf<'WORKSPACE_VIEW'> = {
  resource: 'WORKSPACE_VIEW',
  table: table<WorkspaceView>('workspaceViews', shelfColumns),
  owner: 'workspaceId',
  order,
  rights: { placeOf: workspaceTarget, permissionTo: verb => `${verb}WorkspaceViews` },
}
export const userViews: Shelf<'USER_VIEW'> = {
  resource: 'USER_VIEW',
  table: table<UserView>('userViews', shelfColumns),
  owner: 'userId',
  order,
}
export const listFilters: Shelf<'LIST_FILTER'> = {
  resource: 'LIST_FILTER',
  table: listFilterTable,
  owner: 'listId',
  order: 'name, id',
  rights: {
    placeOf: listTarget,
    permissionTo: verb => (verb === 'reorder' ? 'updateListFilters' : `${verb}ListFilters`),
  },
}

/** One shelf: that of this list, workspace or person. */
export interface ShelfAddress<Name extends ShelfResource> {
  shelf: Shelf<Name>
  id: number
}
export const at = <Name extends ShelfResource>(shelf: Shelf<Name>, id: number): ShelfAddress<Name> => ({ shelf, id })

export const may = (from: ReadContext, { shelf: { rights }, id }: ShelfAddress<ShelfResource>, verb: Verb): boolean =>
  rights ? permits(findRight(from, rights.placeOf(id)), rights.permissionTo(verb)) : id === from.caller.user?.id

export function requireMay(
  from: ReadContext,
  { shelf: { rights }, id }: ShelfAddress<ShelfResource>,
  verb: Verb,
): void {
  if (rights) requireRight(from, rights.placeOf(id), rights.permissionTo(verb))
}

/** Who gets a mail when a form is sent in, and what it says, is nothing for those who only fill it in. */
export function showTo<Name extends ShelfResource>(
  from: ReadContext,
  place: ShelfAddress<Name>,
  stored: Resources[Name],
): Resources[Name] {
  const { shelf, id } = place
  const record = shelf.rights ? blurHiddenTerms(from, shelf.rights.placeOf(id), stored) : stored
  if (shelf.resource !== 'VIEW') return record
  const right = findRight(from, listTarget(id))
  const isFromOutside = !permits(right, 'getListEntries') || Boolean(right?.provider)
  if (!isFromOutside || permits(right, 'updateListViews')) return record
  const { settings } = record as Partial<ListView>
  return settings?.confirmationEmail || settings?.confirmationEmailTemplate
    ? { ...record, settings: omit(settings, ['confirmationEmail', 'confirmationEmailTemplate', 'mailsBy']) }
    : record
}

/** Whoever only fills in forms learns nothing of other views. */
export function makeReadScope({ database, caller }: ReadContext, { shelf, id }: ShelfAddress<ShelfResource>) {
  const right = shelf.resource === 'VIEW' ? findRight({ database, caller }, listTarget(id)) : undefined
  const seesForms = Boolean(right?.provider && mayOnlyWrite(right.roleId))
  return (record: Resources[ShelfResource]) =>
    isSeenBy(record, caller.user) && (!seesForms || (record as ListView).type === viewTypes.FORM)
}

/** Whatever the caller's role. */
export const findSeen = <Name extends ShelfResource>(
  { database, caller }: ReadContext,
  { shelf, id }: ShelfAddress<Name>,
  where = 'deprecated_at IS NULL',
  ...values: AllId[]
): Resources[Name][] =>
  shelf.table
    .findAll(database, `${shelf.owner} = ? AND ${where} ORDER BY ${shelf.order}`, id, ...values)
    .filter(makeReadScope({ database, caller }, { shelf, id }))
    .map(record => showTo({ database, caller }, { shelf, id }, record))

/** The live ones, in their order. */
export function readSeen<Name extends ShelfResource>(from: ReadContext, place: ShelfAddress<Name>): Resources[Name][] {
  requireMay(from, place, 'get')
  return findSeen(from, place)
}

/** Archived ones too: somebody may have changed one while they were offline. */
export const findOne = <Name extends ShelfResource>(
  from: ReadContext,
  place: ShelfAddress<Name>,
  allId: AllId,
): Resources[Name] | undefined =>
  may(from, place, 'get') ? findSeen(from, place, `${columnOfAllId(allId)} = ?`, allId)[0] : undefined

export function getOne<Name extends ShelfResource>(
  from: ReadContext,
  place: ShelfAddress<Name>,
  allId: AllId,
): Resources[Name] {
  requireMay(from, place, 'get')
  const record = findOne(from, place, allId)
  if (!record) throw new TavrikError('NOT_FOUND')
  return record
}

export interface ShelfResult<Name extends ShelfResource> {
  result: Resources[Name]
  changes: ResourceChange[]
}
const done = <Name extends ShelfResource>(
  writing: WriteContext,
  place: ShelfAddress<Name>,
  before: Resources[Name] | undefined,
  after: Resources[Name],
): ShelfResult<Name> => ({
  result: showTo(writing, place, after),
  changes: [{ resource: place.shelf.resource, before, after } as ResourceChange],
})

/** In bytes, of the live ones on one shelf: they are read together, and one request can write all of them. */
const maxHeld = 10_000_000

const columnOfContent = ({ shelf }: ShelfAddress<ShelfResource>) =>
  shelf.resource === 'LIST_FILTER' ? 'filterTree' : 'settings'

/** Whatever is there may still be made smaller. */
function withinRoom<T>(database: Database, place: ShelfAddress<ShelfResource>, change: () => T): T {
  const { shelf, id } = place
  const column = columnOfContent(place)
  const { name } = shelf.table
  const countHeld = () =>
    database
      .prepare(
        `SELECT total(octet_length(${column})) AS held FROM ${name} WHERE ${shelf.owner} = ? AND deprecated_at IS NULL`,
      )
      .get(id)?.held as number
  const before = countHeld()
  const changed = change()
  const after = countHeld()
  if (after > maxHeld && after > before)
    throw new TavrikError('API_LIMIT_EXCEEDED', 'The views and filters here hold too much')
  return changed
}

/** Behind the others. */
export const findNextPlace = (database: Database, { shelf, id }: ShelfAddress<ShelfResource>): number =>
  database
    .prepare(
      `SELECT coalesce(max(sortOrder), -1) + 1 AS next FROM ${shelf.table.name} WHERE ${shelf.owner} = ? AND deprecated_at IS NULL`,
    )
    .get(id)?.next as number

/** Asks for no right. The caller is its maker, unless the values name another. */
export function put<Name extends ShelfResource>(
  writing: WriteContext,
  place: ShelfAddress<Name>,
  values: Partial<Resources[Name]>,
): ShelfResult<Name> {
  const { database, caller, now } = writing
  const { shelf, id } = place
  const kept = shelf.rights ? keepHiddenTerms(writing, shelf.rights.placeOf(id), undefined, values) : values
  const record = { userId: caller.user?.id, ...kept, [shelf.owner]: id, created_at: now, updated_at: now }
  const add = () => shelf.table.add(database, record as unknown as Resources[Name])
  return done(writing, place, undefined, withinRoom(database, place, add))
}

/** Asks for no right. */
export function write<Name extends ShelfResource>(
  writing: WriteContext,
  shelf: Shelf<Name>,
  before: Resources[Name],
  values: Partial<Resources[Name]>,
): ShelfResult<Name> {
  const { database, now } = writing
  const place = at(shelf, before[shelf.owner as keyof typeof before] as number)
  const save = () => shelf.table.change(database, before.id as number, { ...values, updated_at: now })
  return done(writing, place, before, columnOfContent(place) in values ? withinRoom(database, place, save) : save())
}

/** As it is stored, not as the caller was shown it. */
const getStored = <Name extends ShelfResource>(
  { database }: ReadContext,
  { shelf }: ShelfAddress<Name>,
  { id }: Resources[Name],
): Resources[Name] => shelf.table.get(database, id as number)

/** One that the caller may change. */
export function getToChange<Name extends ShelfResource>(
  from: ReadContext,
  place: ShelfAddress<Name>,
  uuid: string,
): Resources[Name] {
  const record = getOne(from, place, uuid)
  if (record.userId !== from.caller.user?.id) requireMay(from, place, 'update')
  return record
}

export function change<Name extends ShelfResource>(
  writing: WriteContext,
  place: ShelfAddress<Name>,
  uuid: string,
  values: Partial<Resources[Name]>,
): ShelfResult<Name> {
  const before = getToChange(writing, place, uuid)
  const userId = writing.caller.user?.id
  const changesWhoSees = values.isPublic !== undefined && values.isPublic !== before.isPublic
  if (changesWhoSees) requireMay(writing, place, 'update')
  const stored = getStored(writing, place, before)
  const { rights } = place.shelf
  const kept = rights ? keepHiddenTerms(writing, rights.placeOf(place.id), stored, values) : values
  // Else whoever makes it private would lose sight of it.
  return write(writing, place.shelf, stored, changesWhoSees && !values.isPublic ? { ...kept, userId } : kept)
}

export function archive<Name extends ShelfResource>(
  writing: WriteContext,
  place: ShelfAddress<Name>,
  uuid: string,
): ShelfResult<Name> {
  const before = getOne(writing, place, uuid)
  if (before.userId !== writing.caller.user?.id) requireMay(writing, place, 'deprecate')
  const values = { deprecated_at: before.deprecated_at ?? writing.now } as Partial<Resources[Name]>
  return write(writing, place.shelf, getStored(writing, place, before), values)
}
