import type { Chart, ChartOptions } from 'chart.js'
import { carryOut, component, directive, ObservableValue, peek, stateLink } from '#client/core'
import { Button, Input, ListRow, ListSection } from '#client/ui'
import type { StaffOrganization } from '#contract/staff'
import { dressed } from '../charts/console-chart'
import { makeNotices, SearchForm } from '../parts'
import { findOwner, writeEmails } from './people'

/** Which organizations rest, and a way to put one to rest or wake it. */
export const ColdStoragePage = component('adminColdStorage', (_, scope) => {
  const http = scope.service('HttpService')
  const service = scope.service('AdminOrganizationService')
  const toasts = scope.service('ToastService')
  const { failure } = makeNotices(scope)
  const graphContainer$ = ObservableValue<HTMLCanvasElement | null>(null)
  const organizationSearchQuery$ = ObservableValue('')
  const organization$ = ObservableValue<StaffOrganization | null>(null)

  let chart: Promise<Chart> | undefined
  const holdsChart = directive((canvas: HTMLCanvasElement) => {
    graphContainer$.setValue(canvas)
    chart = scope.service('AdminChartService').initializeAdminChart(graphContainer$)
    carryOut(reload())
    return () => void chart?.then(made => made.destroy()).catch(() => {})
  })
  async function reload(): Promise<void> {
    try {
      const [{ graphConfig }, made] = await Promise.all([http.ask('GET admin/cold-storage-data'), chart])
      const canvas = peek(graphContainer$)
      if (!made || !canvas || scope.isEnded) return
      Object.assign(made, graphConfig, { options: dressed(canvas, graphConfig.options as ChartOptions) })
      made.update()
    } catch (error) {
      failure('The cold storage data could not be loaded.', error)
    }
  }

  async function findOrganization(): Promise<void> {
    const query = peek(organizationSearchQuery$).trim()
    // Nobody means the first organization that there is.
    if (!query) return
    try {
      let id = Number(query)
      if (!/^\d+$/.test(query)) {
        const [found] = (await service.getOrganizations({ skip: 0, email: query })).organizations
        if (!found) throw new Error('No organization found for this email.')
        id = found.id
      }
      organization$.setValue(await service.getOrganization(id))
    } catch (error) {
      say(error)
    }
  }
  const say = (error: unknown) =>
    toasts.create({ type: 'error', message: (error as Error).message, showOkayButton: true })

  async function change(isFrozen: boolean): Promise<void> {
    const organizationId = peek(organization$)?.id
    if (!organizationId) return
    try {
      await http.ask(
        isFrozen
          ? 'PUT admin/organizations/:organizationId/freeze'
          : 'PUT admin/organizations/:organizationId/unfreeze',
        { organizationId },
      )
      organization$.setValue(await service.getOrganization(organizationId))
      toasts.create({ type: 'success', title: 'Done', showOkayButton: true, timeout: 'reading' })
      carryOut(reload())
    } catch (error) {
      say(error)
    }
  }

  const drawFound = (organization: StaffOrganization) => {
    const owner = findOwner(organization)
    const { href, onClick } = stateLink(scope, {
      name: 'admin.organizationDetails',
      params: { organizationId: organization.id },
    })
    return (
      <ListSection>
        <ListRow
          icon="building"
          title={organization.name}
          subTitle={owner && `${owner.fullname} (${writeEmails(owner)})`}
          right={<span class="ui-number">{organization.id}</span>}
          opens="page"
          href={href}
          onPress={onClick}
        />
        <ListRow
          icon="snowflake"
          title={organization.frozen_at ? 'In cold storage' : 'In use'}
          actions={
            <Button onPress={() => change(organization.frozen_at === null)}>
              {organization.frozen_at ? 'Unfreeze' : 'Freeze'}
            </Button>
          }
        />
      </ListSection>
    )
  }
  return () => {
    const organization = organization$.getValue()
    return (
      <section class="tavrik-staff__page">
        <div class="tavrik-staff__chart">
          <canvas ref={holdsChart} role="img" aria-label="Organizations by their last use" />
        </div>
        <div class="tavrik-staff__column tavrik-staff__column--below">
          <SearchForm onSearch={findOrganization} button="Find organization">
            <Input
              value$={organizationSearchQuery$}
              icon="search"
              label="Organization"
              placeholder="Id, or email address of a user"
            />
          </SearchForm>
          {organization && drawFound(organization)}
        </div>
      </section>
    )
  }
})
