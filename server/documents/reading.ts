/** Reads whole documents: long ones in the reader's thread, so that nobody else waits. */
import { decode } from '@msgpack/msgpack'
import { Written } from '../core/formats'
import { reader } from '../queries/reader'
import type { Caller, Runtime } from '../runtime'
import { aboutDocuments } from './answers'

type Name = keyof typeof aboutDocuments
type Question = Parameters<(typeof aboutDocuments)[Name]>[0]['body']

/** In bytes: reading so much holds nobody up. */
const maxBytesHere = 200_000
const columns = {
  'documents/content': ['content', 'documentUpdates'],
  'documents/lack': ['content', 'documentUpdates'],
  'documents/versions': ['snapshot', 'documentVersions'],
} as const

function isLong({ database }: Runtime, name: Name, workspaceId: number): boolean {
  const [column, table] = columns[name]
  const { length } = database
    .prepare(`SELECT total(octet_length(${column})) AS length FROM ${table} WHERE workspaceId = ?`)
    .get(workspaceId) as { length: number }
  return length > maxBytesHere
}

/** As it goes out, where another thread has written it already. */
export async function readDocument<N extends Name>(
  runtime: Runtime,
  caller: Caller,
  name: N,
  body: Question,
  accept?: string,
): Promise<ReturnType<(typeof aboutDocuments)[N]> | Written> {
  const thread = isLong(runtime, name, body.workspaceId) ? reader(runtime) : undefined
  const question = { caller, user: caller.user, path: {}, query: {}, body, appType: '' }
  return thread
    ? thread.ask({ ...question, name, accept } as never)
    : (aboutDocuments[name]({ database: runtime.database, body }) as ReturnType<(typeof aboutDocuments)[N]>)
}

export async function findLack(runtime: Runtime, caller: Caller, body: Question) {
  const found = await readDocument(runtime, caller, 'documents/lack', body, 'application/msgpack')
  return found instanceof Written
    ? (decode(found.body as Uint8Array) as ReturnType<(typeof aboutDocuments)['documents/lack']>)
    : found
}
