import { defineCommands } from '../interfaces'

export default defineCommands(({ tavrikFetch }) => ({
  getLinkMetadata: params => tavrikFetch('POST links/metadata', params),
  getExternalOembedSnippet: params => tavrikFetch('POST links/embed', params),
}))
