/**
 * Whether the person may do something in a list, workspace or organization: for deciding what to offer. The server
 * decides for itself.
 */
import type { ObservableValue, Stop } from '#client/core'
import type { AccessType } from '#shared/constants/data-model/access'
import { TavrikError } from '#shared/errors/errors'
import { type Permission, hasPermissions as roleHas } from '#shared/people/roles'
import { validateParameters } from '#shared/utils/validate'

export interface AccessIdentifiers {
  listId?: number | null
  workspaceId?: number | null
  organizationId?: number | null
}
export interface PermissionQuestion extends AccessIdentifiers {
  permissions: readonly Permission[]
  /** "and" unless given: all of them. With any other, one is enough. */
  operator?: string
  negated?: boolean
}

type AccessReference = { resourceType: AccessType; resourceId: number }
/** A list goes before a workspace, and that before an organization. */
export function convertAccessIdentifiers({
  listId,
  workspaceId,
  organizationId,
}: AccessIdentifiers): AccessReference | null {
  if (listId != null) return { resourceType: 'List', resourceId: listId }
  if (workspaceId != null) return { resourceType: 'Workspace', resourceId: workspaceId }
  return organizationId != null ? { resourceType: 'Organization', resourceId: organizationId } : null
}

const id = { type: ['number', 'null', 'absent'] } as const
const described = {
  listId: id,
  workspaceId: id,
  organizationId: id,
  permissions: { type: 'array' },
  operator: { type: 'string', default: 'and' },
  negated: { type: 'boolean', default: false },
} as const

export interface PermissionSources {
  /** Rejects where the person has none. */
  loadAccess(identifiers: AccessIdentifiers): Promise<{ roleId: string }>
  onAccessesChanged(callback: () => void): Stop
  onListChanged(listId: number, callback: () => void): Stop
}

export function makePermissionChecks({ loadAccess, onAccessesChanged, onListChanged }: PermissionSources) {
  async function hasPermissions(question: PermissionQuestion): Promise<boolean> {
    const { listId, workspaceId, organizationId, operator, negated } = validateParameters(question, described)
    const ids = [listId, workspaceId, organizationId].filter(each => each != null)
    if (!ids.length || ids.some(each => each < 0)) return false
    const access = await loadAccess({ listId, workspaceId, organizationId }).catch(() => undefined)
    return roleHas(access?.roleId, question.permissions, operator === 'and' ? 'and' : 'or') !== negated
  }

  const hasPermissionsStream = (question: PermissionQuestion) => ({
    subscribe(subscriber: (isPermitted: boolean) => void): Stop {
      let told: boolean | undefined
      let turn = 0
      async function reload() {
        const own = ++turn
        const answer = await hasPermissions(question)
        // An older answer that comes late must not open again what a newer one has closed.
        if (own !== turn || answer === told) return
        told = answer
        subscriber(answer)
      }
      const stops = [
        onAccessesChanged(reload),
        ...(question.listId == null ? [] : [onListChanged(question.listId, reload)]),
      ]
      void reload()
      return () => {
        turn++
        for (const stop of stops) stop()
      }
    },
  })

  return {
    hasPermissions,
    /** Rejects with MISSING_PERMISSIONS. */
    async checkPermissions(question: PermissionQuestion): Promise<void> {
      if (!(await hasPermissions(question))) throw new TavrikError('MISSING_PERMISSIONS')
    },
    hasPermissionsStream,
    /** For `scope.setupObservableValue`. */
    setupObservablePermissions:
      (question: PermissionQuestion) =>
      (target$: ObservableValue<boolean | undefined>): Stop =>
        hasPermissionsStream(question).subscribe(isPermitted => target$.setValue(isPermitted)),
  }
}
