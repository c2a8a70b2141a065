import { ObservableValue, peek, text } from '#client/core'
import { defineDialog, Empty, Loaded, load, NothingFound, SearchField } from '#client/ui'
import type { OrganizationResources } from '#contract/organizations'
import { followOrganization } from '../administer'
import { makePanes } from '../panes'
import { PlaceRows } from './place-rows'

/** Everything that belongs to an organization. Lists and nested folders appear as soon as they are searched for. */
export const OrganizationResourcesDialog = defineDialog<{ organizationId: number }>(
  'OrganizationResourcesDialog',
  { isForm: false, size: 'extra-large', title: () => text('ORGANIZATION_TABS.RESOURCES') },
  ({ organizationId$ }, scope, $dialog) => {
    const organizationId = peek(organizationId$)
    const organization$ = followOrganization(scope, organizationId)
    const resources$ = ObservableValue<OrganizationResources | null>(null)
    const first = load(scope, () => scope.service('TavrikStore').organization({ id: organizationId }).loadResources())
    scope.own(first.state$.stream(state => state.at === 'loaded' && resources$.setValue(state.value)))
    const query$ = ObservableValue('')
    const wanted$ = scope.DebouncedObservableValue(query$, 200)

    const { beside, draw } = makePanes(scope, $dialog)
    return () =>
      draw(
        <>
          <div class="tavrik-administration__tools">
            <SearchField value$={query$} placeholder={text('ADMINISTRATION.SEARCH_PLACES')} />
          </div>
          <Loaded of={first}>
            {() => {
              const { workspaces, lists } = resources$.getValue() as OrganizationResources
              const wanted = wanted$.getValue().trim().toLowerCase()
              const matches = ({ name }: { name: string }) => name.toLowerCase().includes(wanted)
              const found = {
                workspaces: workspaces.filter(wanted ? matches : ({ parentWorkspaceId }) => !parentWorkspaceId),
                lists: wanted ? lists.filter(matches) : [],
              }
              if (!found.workspaces.length && !found.lists.length)
                return wanted ? (
                  <NothingFound search={query$.getValue()} onClear={() => query$.setValue('')} />
                ) : (
                  <Empty icon="folders" title={text('ADMINISTRATION.NO_PLACES')} />
                )
              const given = { organization$, resources$: resources$ as ObservableValue<OrganizationResources> }
              return <PlaceRows {...found} given={given} containerKey={$dialog.containerKey} beside={beside} />
            }}
          </Loaded>
        </>,
      )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    OrganizationResourcesDialog: typeof OrganizationResourcesDialog
  }
}
