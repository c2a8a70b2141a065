import { defineResource } from '../resource'

/** It goes up in its document: there is nothing to answer with. */
export default defineResource('DOCUMENT_UPDATE', { read: () => undefined })
