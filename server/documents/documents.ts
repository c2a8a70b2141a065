/**
 * Each document lies here as a series of updates, joined now and then. Always true: together they are rich text that
 * every editor can read, and build on nothing that is missing.
 */
import { maxDocumentBytes } from '#contract/documents'
import { fromBase64 } from '#shared/documents/base64'
import { emptyContent, joinUpdates, type OpenContent, openContent } from '#shared/documents/content'
import { TavrikError } from '#shared/errors/errors'
import { isWorkspaceDocument } from '#shared/lists/resource-types'
import type { Permission } from '#shared/people/roles'
import { countEffort, TooMuchEffort, withinEffort } from '#shared/utils/effort'
import { createUUID } from '#shared/utils/random'
import { getRecord } from '../lists/records'
import { type ReadContext, requireRight, workspaceTarget } from '../rights/rights'
import type { Database } from '../runtime'
import { defineService } from '../service'
import { maxDocumentParts, withinParts } from './neighbours'

export function requireDocument(from: ReadContext, workspaceId: number, permission: Permission): void {
  requireRight(from, workspaceTarget(workspaceId), permission)
  if (!isWorkspaceDocument(getRecord(from.database, 'workspaces', workspaceId)))
    throw new TavrikError('NOT_FOUND', 'This workspace is no document')
}

const readUpdates = (database: Database, workspaceId: number): Uint8Array[] =>
  database
    .prepare('SELECT content FROM documentUpdates WHERE workspaceId = ? ORDER BY id')
    .all(workspaceId)
    .map(({ content }) => content)

export function readContent(database: Database, workspaceId: number): Uint8Array {
  const [first = emptyContent, ...others] = readUpdates(database, workspaceId)
  // The long one last: joining takes a look at each of the others for every editor.
  return others.length ? joinUpdates([first, joinUpdates(others)]) : first
}

/** Answers with a name for the document as it is now: no other state ever has it, not even after a rollback. */
function append(database: Database, workspaceId: number, content: Uint8Array): string {
  const revision = createUUID()
  database
    .prepare('INSERT INTO documentUpdates (workspaceId, revision, content) VALUES (?, ?, ?)')
    .run(workspaceId, revision, content)
  return revision
}

export function writeContent(database: Database, workspaceId: number, content: Uint8Array): string {
  database.prepare('DELETE FROM documentUpdates WHERE workspaceId = ?').run(workspaceId)
  return append(database, workspaceId, content)
}

/** The library fails in many ways over bytes that are not its own. */
export function readingOutside<T>(read: () => T): T {
  try {
    return read()
  } catch (error) {
    if (error instanceof TooMuchEffort) throw new TavrikError('BAD_REQUEST', 'This is too much to be taken in at once')
    throw error instanceof TavrikError
      ? error
      : new TavrikError('API_VALIDATION_FAILED', 'This is no part of a document')
  }
}

/** A tenth of a second for finding places among neighbours, in all of a document. */
const maxSteps = 1_000_000

function open(updates: readonly Uint8Array[]): { opened: OpenContent; steps: number } {
  let steps = 0
  const count = (taken: number) => {
    steps = taken
  }
  // In another order the same text may take more, and nobody is to lose what was taken once.
  const opened = withinEffort(10 * maxSteps, () => countEffort(() => openContent(updates, { isMeeting: true }), count))
  return { opened, steps }
}

/** What is new in an update from outside. Throws for one that can't be taken; the copy is spoiled then. */
function addTo(opened: OpenContent, update: Uint8Array): Uint8Array | undefined {
  const before = opened.countParts()
  const added = readingOutside(() => withinParts(before, () => opened.add(update)))
  // Kept, it would count as saved and be seen by nobody.
  if (opened.hasGaps()) throw new TavrikError('BAD_REQUEST', 'The change builds on text that was never saved')
  const parts = opened.countParts()
  if (parts > maxDocumentParts && parts > before) throw tellTooLong()
  return added
}
const isTooLong = (length: number, before = 0) => length > maxDocumentBytes && length > before
const tellTooLong = () => new TavrikError('BAD_REQUEST', 'The document is too long')

/** A whole document from outside, such as a version. */
export function readWhole(sent: string): Uint8Array {
  const { opened } = open([])
  withinEffort(maxSteps, () =>
    addTo(
      opened,
      readingOutside(() => fromBase64(sent)),
    ),
  )
  const content = opened.encode()
  if (isTooLong(content.length)) throw tellTooLong()
  return content
}

/** Whether somebody who may only read offers anything that is not here. */
export const hasNews = (database: Database, workspaceId: number, sent: string): boolean =>
  withinEffort(10 * maxSteps, () =>
    readingOutside(() => {
      const { opened } = open([readContent(database, workspaceId)])
      return withinParts(opened.countParts(), () => opened.add(fromBase64(sent)))
    }),
  ) !== undefined

interface OpenDocument {
  opened: OpenContent
  /** By which it is known to be what the database has. */
  revision: string
  /** Rows, and their bytes. */
  updates: number
  length: number
  /** Bytes that came since they were joined. */
  added: number
  /** Taken by finding places among neighbours. */
  steps: number
  /** The addresses of the files in it, once somebody has asked. */
  files?: readonly string[] | undefined
}

/** Of a change that brings one, or takes something away, nobody knows without a look at the whole document. */
const mayChangeFiles = ({ opened, files }: OpenDocument, added: Uint8Array): boolean =>
  Boolean(files?.length && opened.countRemoved()) || Buffer.from(added).includes('file')

/** In bytes: so much stays open of what people write now. In memory it is several times as large. */
const maxOpen = 2 * maxDocumentBytes
/** Then they are joined into one. */
const maxUpdates = 200
/** Likewise, in bytes: a part of the text that grows with it, so that joining stays rare. */
const maxAdded = ({ length }: OpenDocument) => 100_000 + length / 10
const fewSteps = 1000

/** So many letters are worth a version. */
const minLetters = 100
/** As for somebody who selected all by mistake and pressed a key: only they can undo that, until they leave the page. */
const tookMostAway = ({ countRemoved, countLetters }: OpenContent) =>
  countRemoved() >= minLetters && countRemoved() >= countLetters()

interface WrittenUpdate {
  /** What was new in it. */
  added: Uint8Array
  hasWordsPutBack: boolean
  /** The document as it was, where most of it is gone now. */
  before?: Uint8Array
}

/**
 * The documents in which people write, kept open. What is refused or rolled back leaves nothing in them: such a copy is
 * thrown away.
 */
export const openDocuments = defineService(({ database }) => {
  const all = new Map<number, OpenDocument>()

  function find(workspaceId: number): OpenDocument {
    const last = database
      .prepare('SELECT revision FROM documentUpdates WHERE workspaceId = ? ORDER BY id DESC LIMIT 1')
      .get(workspaceId) as { revision: string } | undefined
    const revision = last?.revision ?? ''
    const known = all.get(workspaceId)
    if (known?.revision === revision) return known
    const updates = readUpdates(database, workspaceId)
    const length = updates.reduce((sum, { length }) => sum + length, 0)
    const added = length - (updates[0]?.length ?? 0)
    return { ...open(updates), revision, updates: updates.length, length, added }
  }
  function keep(workspaceId: number, document: OpenDocument): void {
    all.delete(workspaceId)
    all.set(workspaceId, document)
    let sum = 0
    for (const [id, { length }] of [...all].reverse()) {
      sum += length
      if (sum > maxOpen && id !== workspaceId) all.delete(id)
    }
  }

  return {
    /** Writes it as one update, in which nothing is left of what was deleted. */
    join(workspaceId: number): void {
      const document = find(workspaceId)
      all.delete(workspaceId)
      const content = document.opened.encode()
      const revision = writeContent(database, workspaceId, content)
      keep(workspaceId, { ...document, revision, updates: 1, length: content.length, added: 0 })
    },
    /** Those that it names now, where the last update may have changed them. */
    findChangedFiles(workspaceId: number): readonly string[] | undefined {
      const document = find(workspaceId)
      if (document.files) return undefined
      document.files = document.opened.findFileAddresses()
      keep(workspaceId, document)
      return document.files
    },
    /** Stores an update from outside. Answers nothing where it held nothing new. */
    write(workspaceId: number, sent: string): WrittenUpdate | undefined {
      const document = find(workspaceId)
      all.delete(workspaceId)
      const { opened } = document
      const update = readingOutside(() => fromBase64(sent))
      const mayGetTooLong = isTooLong(document.length + update.length)
      const before = mayGetTooLong ? opened.encode().length : 0
      let { steps } = document
      const count = (taken: number) => {
        steps += taken
      }
      // Few steps are always taken: nobody's typing is refused for what others have done to the text.
      const added = withinEffort(Math.max(maxSteps - steps, fewSteps), () =>
        countEffort(() => addTo(opened, update), count),
      )
      if (!added) {
        keep(workspaceId, document)
        return undefined
      }
      const files = mayChangeFiles(document, added) ? undefined : document.files
      const textBefore = tookMostAway(opened) ? readContent(database, workspaceId) : undefined
      const isJoined =
        mayGetTooLong || document.updates >= maxUpdates || document.added + added.length > maxAdded(document)
      const content = isJoined ? opened.encode() : added
      if (isJoined && isTooLong(content.length, before)) throw tellTooLong()
      const revision = (isJoined ? writeContent : append)(database, workspaceId, content)
      const former = isJoined ? { updates: 0, length: 0, added: -content.length } : document
      keep(workspaceId, {
        opened,
        revision,
        updates: former.updates + 1,
        length: former.length + content.length,
        added: former.added + content.length,
        steps,
        files,
      })
      return { added, hasWordsPutBack: opened.hasWordsPutBack(), before: textBefore }
    },
  }
})
