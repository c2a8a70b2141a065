/** How the records of this area lie in their tables: a column a field, objects as JSON, truths as numbers. */
import type { Access } from '#contract/accesses'
import type { AllId } from '#contract/define'
import type { List, ListElement, Stored, Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors'
import { makeShortId } from '../accounts/people'
import type { Database } from '../runtime'

interface Tables {
  workspaces: Workspace
  lists: List
  elements: ListElement
  accesses: Access & { restrictionsId?: string | null }
}
type TableName = keyof Tables
type Row = Record<string, string | number | null>

const objects = new Set(['settings', 'businessData', 'elementData', 'formulaData', 'elementRestrictions', 'entryRestrictions'])

/** Every row as its record, by a condition that is written here and values that are bound to it. */
export function findRecords<Name extends TableName>(database: Database, table: Name, where: string, ...values: (string | number)[]): Tables[Name][] {
  const rows = database.prepare(`SELECT * FROM ${table} WHERE ${where}`).all(...values) as Row[]
  return rows.map(row => {
    const record: Record<string, unknown> = row
    for (const key of Object.keys(row)) if (objects.has(key) && row[key] !== null) record[key] = JSON.parse(row[key] as string)
    if ('isPrimary' in row) record.isPrimary = row.isPrimary === 1
    return record as unknown as Tables[Name]
  })
}
export const findRecord = <Name extends TableName>(database: Database, table: Name, id: number): Tables[Name] | undefined =>
  findRecords(database, table, 'id = ?', id)[0]

export function getRecord<Name extends TableName>(database: Database, table: Name, id: number): Tables[Name] {
  const record = findRecord(database, table, id)
  if (!record) throw new TavrikError('NOT_FOUND')
  return record
}

const asColumn = (value: unknown) => {
  if (value === undefined || value === null) return null
  if (typeof value === 'boolean') return Number(value)
  return typeof value === 'object' ? JSON.stringify(value) : (value as string | number)
}

type NewRecord<Name extends TableName> = Omit<Tables[Name], 'id' | 'shortId'>
/** The keys are columns: what comes from outside is picked before. */
export function addRecord<Name extends TableName>(database: Database, table: Name, record: NewRecord<Name>): Tables[Name] {
  const columns = Object.entries({ ...record, ...(table !== 'accesses' && { shortId: makeShortId() }) })
  if (database.prepare(`SELECT 1 FROM ${table} WHERE uuid = ?`).get(record.uuid)) throw new TavrikError('RESOURCE_ALREADY_EXISTS')
  const { lastInsertRowid } = database
    .prepare(`INSERT INTO ${table} (${columns.map(([name]) => name).join()}) VALUES (${columns.map(() => '?').join()})`)
    .run(...columns.map(([, value]) => asColumn(value)))
  return findRecord(database, table, Number(lastInsertRowid)) as Tables[Name]
}

export function changeRecord<Name extends TableName>(database: Database, table: Name, id: number, values: Partial<Tables[Name]>): Tables[Name] {
  const columns = Object.entries(values).filter(([, value]) => value !== undefined)
  database.prepare(`UPDATE ${table} SET ${columns.map(([name]) => `${name} = ?`).join()} WHERE id = ?`).run(...columns.map(([, value]) => asColumn(value)), id)
  return findRecord(database, table, id) as Tables[Name]
}

/** The number that an id, a short id or a uuid stands for. */
export function getId(database: Database, table: 'workspaces' | 'lists', allId: AllId): number {
  const row = database.prepare(`SELECT id FROM ${table} WHERE id = ?1 OR uuid = ?1 OR shortId = ?1`).get(allId) as Required<Pick<Stored, 'id'>> | undefined
  if (!row) throw new TavrikError('NOT_FOUND')
  return row.id
}
