/** The tables that nearly every request looks into, by name. */
import type { Access } from '#contract/accesses'
import type { AllId } from '#contract/define'
import type { List, ListElement, Stored, Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { remembered } from '../core/remembered'
import { columnOfAllId, type Table, table } from '../core/table'
import type { Database } from '../runtime'
import { growWithinBounds } from './settings-size'

interface Records {
  workspaces: Workspace
  lists: List
  elements: ListElement
  accesses: Access & { restrictionsId?: string | null }
}
type TableName = keyof Records

const tables: { [Name in TableName]: Table<Records[Name]> } = {
  workspaces: table('workspaces', { objects: ['settings', 'privateChatUsers'], hasShortId: true, hasHiddenId: true }),
  lists: table('lists', {
    objects: ['settings', 'publicAccess'],
    truths: ['isPublic', 'isBuilding'],
    hasShortId: true,
    hasHiddenId: true,
  }),
  elements: table('elements', {
    objects: ['businessData', 'elementData', 'formulaData', 'mindmapData'],
    truths: ['isPrimary'],
    hasShortId: true,
  }),
  accesses: table('accesses', { objects: ['elementRestrictions', 'entryRestrictions', 'providerData'] }),
}

export const findRecords = <Name extends TableName>(
  database: Database,
  name: Name,
  where: string,
  ...values: (string | number)[]
): Records[Name][] => tables[name].findAll(database, where, ...values)
export const findRecord = <Name extends TableName>(
  database: Database,
  name: Name,
  id: number,
): Records[Name] | undefined => tables[name].find(database, id)
export const getRecord = <Name extends TableName>(database: Database, name: Name, id: number): Records[Name] =>
  tables[name].get(database, id)
function withinBounds<Name extends TableName>(
  database: Database,
  name: Name,
  id: number | undefined,
  values: object,
  change: () => Records[Name],
): Records[Name] {
  const hasSettings = (name === 'lists' || name === 'workspaces') && 'settings' in values && values.settings
  return hasSettings ? growWithinBounds(database, name, id, change) : change()
}
export const addRecord = <Name extends TableName>(
  database: Database,
  name: Name,
  record: Omit<Records[Name], 'id' | 'shortId'>,
): Records[Name] => withinBounds(database, name, undefined, record, () => tables[name].add(database, record))
export const changeRecord = <Name extends TableName>(
  database: Database,
  name: Name,
  id: number,
  values: Partial<Records[Name]>,
): Records[Name] => withinBounds(database, name, id, values, () => tables[name].change(database, id, values))

const rememberIds = (name: 'workspaces' | 'lists') =>
  remembered(
    [name],
    (database, allId: AllId) =>
      database.prepare(`SELECT id FROM ${name} WHERE ${columnOfAllId(allId)} = ?`).get(allId)?.id as Stored['id'],
  )
const findId = { workspaces: rememberIds('workspaces'), lists: rememberIds('lists') }

/** The number that an id, a short id or a uuid stands for. */
export function getId(database: Database, table: 'workspaces' | 'lists', allId: AllId): number {
  const id = findId[table](database, allId)
  if (id === undefined) throw new TavrikError('NOT_FOUND')
  return id
}
