import { defineLoaders } from '../interfaces'

export default defineLoaders(({ tavrikFetch }) => ({
  DOCUMENT_VERSIONS_PER_WORKSPACE: {
    load: identifiers => tavrikFetch.inMessagePack('GET documents/:workspaceId/versions', identifiers),
  },
}))
