import type { DocumentVersion } from '#contract/documents'
import type { Collaborators } from '../interfaces'

/** The store keeps no versions: pages do, and hear what became of one. */
export function emitVersionEvent(
  { emitEvent }: Pick<Collaborators, 'emitEvent'>,
  isNew: boolean,
  version: DocumentVersion,
): void {
  const changes = { [version.deprecated_at ? 'removed' : isNew ? 'added' : 'changed']: [version] }
  emitEvent({
    name: 'resourceChanged',
    resource: 'DOCUMENT_VERSIONS_PER_WORKSPACE',
    identifiers: { workspaceId: version.workspaceId },
    changes,
  })
}
