import { component, type Observable, type Scope, text } from '#client/core'
import { PlaceCard } from '#client/lists'
import { OrganizationTile } from '#client/ui'
import type { Organization } from '#contract/organizations'
import { isWorkspaceSomeKindOfFolder } from '#shared/lists/resource-types'
import { cardsClass, Section } from '../frame'

export interface OtherOrganization {
  organization: Organization
  listCount: number
}

/** The organizations in which the person has folders that are not on show. */
export function followElsewhere(scope: Scope): Observable<readonly OtherOrganization[]> {
  const { selectableOrganizations$, workspacesById$ } = scope.service('SelectedOrganizationService')
  const { workspaces$ } = scope.service('WorkspacesAndListsLiveCache')
  return scope.ComputedObservableValue(() => {
    const hidden = workspaces$
      .getValue()
      .filter(each => isWorkspaceSomeKindOfFolder(each) && !workspacesById$.getValue()[each.id])
    return selectableOrganizations$.getValue().flatMap(organization => {
      const folders = hidden.filter(({ organizationId }) => organizationId === organization.id)
      return folders.length ? { organization, listCount: folders.flatMap(({ lists = [] }) => lists).length } : []
    })
  })
}

/** What colleagues share lies in their organization: nobody is to take it for missing. */
export const OtherOrganizations = component<{ elsewhere$: Observable<readonly OtherOrganization[]> }>(
  'tavrikHomeOtherOrganizations',
  ({ elsewhere$ }, scope) => {
    const select = (id: number) => (event: MouseEvent) => {
      event.preventDefault()
      ;(event.currentTarget as Element).closest('.tavrik-workspaces')?.scrollTo(0, 0)
      scope.service('SelectedOrganizationService').setSelectedOrganizationId(id)
    }
    return () =>
      elsewhere$.getValue().length > 0 && (
        <Section title={text('HOME.ELSEWHERE')}>
          <div class={cardsClass}>
            {elsewhere$.getValue().map(({ organization, listCount }) => (
              <PlaceCard
                key={organization.id}
                name={organization.name}
                subtitle={text('LIST_COUNT', { count: listCount, listType: 'any' })}
                tile={<OrganizationTile organization={organization} size="l" />}
                link={{
                  href: scope.service('TavrikUrlService').getHref({ name: 'index' }),
                  onClick: select(organization.id),
                }}
              />
            ))}
          </div>
        </Section>
      )
  },
)
