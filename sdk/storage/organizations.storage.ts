import type { Organization, OrganizationsContainer } from '#contract/organizations'
import { type Cells, defineStorage, itemOf, type StorageLayout, whole } from './layout'

const container = whole('ORGANIZATIONS_CONTAINER', { as: 'value', key: () => 'organizations-container' })
const read = (cells: Pick<Cells, 'read'>) => container.get(cells, {}) as OrganizationsContainer | undefined

/** Which organizations there are is the server's to say: only those that are held change. */
const organization: StorageLayout = {
  home: 'ORGANIZATIONS_CONTAINER',
  cellOf: () => '',
  get: (cells, { id }) => read(cells)?.organizations.find(each => each.id === id),
  set(cells, { id }, value) {
    const held = read(cells)
    if (held)
      container.set(
        cells,
        {},
        {
          ...held,
          organizations: held.organizations.flatMap(each =>
            each.id === id ? ((value as Organization | null) ?? []) : each,
          ),
        },
      )
  },
}

export default defineStorage({
  ORGANIZATIONS_CONTAINER: container,
  ORGANIZATION: organization,
  GROUPS: whole('GROUPS', { as: 'records', store: 'groups', keyFields: ['id'] }),
  GROUP: itemOf('GROUPS', ['id']),
})
