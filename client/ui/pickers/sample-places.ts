import type { List, Workspace } from '#contract/lists'

const list = (id: number, workspaceId: number, name: string, more: Partial<List>): List => ({
  id,
  uuid: `list-${id}`,
  workspaceId,
  name,
  resourceType: 'taskList',
  visibility: 1,
  sortOrder: id,
  ...more,
})
const folder = (id: number, name: string, more: Partial<Workspace>): Workspace => ({
  id,
  uuid: `workspace-${id}`,
  name,
  resourceType: 'folder',
  parentWorkspaceId: null,
  visibility: 1,
  lists: [],
  ...more,
})

export const rebrand = list(1, 1, 'Rebrand', { iconClassNames: 'ti ti-color-swatch', iconColor: 'orange' })
export const invoices = list(3, 2, 'Invoices', {
  resourceType: 'database',
  iconClassNames: 'ti ti-receipt',
  iconColor: 'blue',
})

/** A small studio's workspaces, for the catalogue and for tests. */
export const places: readonly Workspace[] = [
  folder(1, 'Kestrel Coffee', {
    lists: [rebrand, list(2, 1, 'Harbour Street café', { iconClassNames: 'ti ti-building-store', iconColor: 'teal' })],
  }),
  folder(2, 'Studio', { lists: [invoices] }),
  folder(3, 'People', {
    parentWorkspaceId: 2,
    lists: [list(4, 3, 'Time off', {}), list(5, 3, 'Salaries', { resourceType: 'database', visibility: 0 })],
  }),
  folder(4, 'Mara and Jonas', { resourceType: 'privateChat' }),
]
