import { defineParts } from '../interfaces'
import { type DocumentCopies, makeDocumentCopies } from './copies'
import { makeOpenDocuments, type OpenDocuments } from './open-documents'

declare module '../interfaces' {
  interface Collaborators {
    documentCopies: DocumentCopies
    openDocuments: OpenDocuments
  }
}

export default defineParts({ documentCopies: makeDocumentCopies, openDocuments: makeOpenDocuments })
