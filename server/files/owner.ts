import type { Caller, Database } from '../runtime'
import type { FoundFile } from './records'

export interface FileReadContext {
  database: Database
  caller: Caller
}

export interface FileOwner {
  /** Which of a file's fields names the owner. */
  field: 'listId' | 'workspaceId'
  /** Enough for its pictures. */
  sees(from: FileReadContext, ownerId: number): boolean
  mayRead(from: FileReadContext, ownerId: number, found: FoundFile): boolean
  mayChange(from: FileReadContext, ownerId: number): boolean
}

/**
 * Who may open a file is decided by what it belongs to. A file `<name>.file-owner.ts`, anywhere in the server, says it
 * for lists or for workspaces, as its default export.
 */
export const defineFileOwner = (owner: FileOwner): FileOwner => owner
