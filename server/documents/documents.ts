/**
 * Each document lies here as one update. Always true: it is rich text that every editor can read, and builds on nothing
 * that is missing.
 */
import { longestDocument } from '#contract/documents'
import { fromBase64 } from '#shared/documents/base64'
import { emptyContent, openContent } from '#shared/documents/content'
import { TavrikError } from '#shared/errors/errors'
import { isWorkspaceDocument } from '#shared/lists/resource-types'
import type { Permission } from '#shared/people/roles'
import { getRecord } from '../lists/records'
import { type ReadContext, requireRight, workspaceTarget } from '../rights/rights'
import type { Database } from '../runtime'

export function requireDocument(from: ReadContext, workspaceId: number, permission: Permission): void {
  requireRight(from, workspaceTarget(workspaceId), permission)
  if (!isWorkspaceDocument(getRecord(from.database, 'workspaces', workspaceId)))
    throw new TavrikError('NOT_FOUND', 'This workspace is no document')
}

export const readContent = (database: Database, workspaceId: number): Uint8Array =>
  (
    database.prepare('SELECT content FROM documents WHERE workspaceId = ?').get(workspaceId) as
      | { content: Uint8Array }
      | undefined
  )?.content ?? emptyContent

export function writeContent(database: Database, workspaceId: number, content: Uint8Array): void {
  database.prepare('INSERT OR REPLACE INTO documents (workspaceId, content) VALUES (?, ?)').run(workspaceId, content)
}

/** The library fails in many ways over bytes that are not its own. */
export function readingOutside<T>(read: () => T): T {
  try {
    return read()
  } catch (error) {
    throw error instanceof TavrikError
      ? error
      : new TavrikError('API_VALIDATION_FAILED', 'This is no part of a document')
  }
}

/** The content with an update from outside, and what was new in that. */
export const withUpdate = (before: Uint8Array, sent: string): { content: Uint8Array; added: Uint8Array | undefined } =>
  readingOutside(() => {
    const opened = openContent([before])
    const added = opened.add(fromBase64(sent))
    // Kept, it would count as saved and be seen by nobody.
    if (opened.hasGaps()) throw new TavrikError('BAD_REQUEST', 'The change builds on text that was never saved')
    if (!added) return { content: before, added }
    opened.read()
    const content = opened.encode()
    if (content.length > longestDocument && content.length > before.length)
      throw new TavrikError('BAD_REQUEST', 'The document is too long')
    return { content, added }
  })
