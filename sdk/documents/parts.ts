import { defineParts } from '../interfaces'
import { type DocumentCopies, makeDocumentCopies } from './copies'

declare module '../interfaces' {
  interface Collaborators {
    documentCopies: DocumentCopies
  }
}

export default defineParts({ documentCopies: makeDocumentCopies })
