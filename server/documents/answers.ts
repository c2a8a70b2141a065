/** What is read of whole documents, as plain data: so either thread can do it. Rights are asked before. */
import type { DocumentVersion } from '#contract/documents'
import { lackedBy, stateVectorOf } from '#shared/documents/content'
import type { Database } from '../runtime'
import { readContent, readingOutside } from './documents'
import { versions } from './versions'

/** In JSON a text: number by number they would be fourteen times as long. */
class Bytes extends Uint8Array {
  toJSON(): string {
    return Buffer.from(this.buffer, this.byteOffset, this.length).toString('base64')
  }
}
const asBytes = ({ buffer, byteOffset, length }: Uint8Array) => new Bytes(buffer as ArrayBuffer, byteOffset, length)

interface DocumentRequest {
  database: Database
  body: { workspaceId: number; stateVector?: Uint8Array }
}
/** What a device lacks of a document, and what the server has. */
export interface Lack {
  update: Uint8Array
  stateVector: Uint8Array
}

export const aboutDocuments = {
  'documents/content': ({ database, body }: DocumentRequest) => ({
    content: asBytes(readContent(database, body.workspaceId)),
  }),
  'documents/versions': ({ database, body }: DocumentRequest): DocumentVersion[] =>
    versions
      .findAll(database, 'workspaceId = ? AND deprecated_at IS NULL ORDER BY id DESC', body.workspaceId)
      .map(version => ({ ...version, snapshot: asBytes(version.snapshot) })),
  'documents/lack'({ database, body: { workspaceId, stateVector } }: DocumentRequest): Lack {
    const content = readContent(database, workspaceId)
    return { update: readingOutside(() => lackedBy(stateVector, content)), stateVector: stateVectorOf(content) }
  },
}
