/**
 * What the pages of the administration share: one snapshot of the organization. Whoever changes something has it loaded
 * anew, so that all open pages show the same.
 */
import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import type { ActionName, ActionObject } from '#contract/define'
import type { Organization, OrganizationResources, OrganizationSettings } from '#contract/organizations'

export interface AdministeredOrganization {
  organization$: Observable<Organization>
  resources$: ObservableValue<OrganizationResources>
}

export function administer(scope: Scope, { organization$, resources$ }: AdministeredOrganization) {
  const store = scope.service('TavrikStore')
  const organizationId = peek(organization$).id
  const reload = async () => resources$.setValue(await store.organization({ id: organizationId }).loadResources())
  return {
    organizationId,
    reload,
    /** For what the organization's service does: after a failure nothing was changed, and that was said. */
    run: (change: Promise<unknown>): Promise<void> => change.then(reload),
    dispatch: <Name extends ActionName>(action: ActionObject<Name>): Promise<void> =>
      store.dispatch(action, { waitForServerResponse: true }).then(reload),
  }
}

/** The organization as the service tells it, completed by what only its administrators are told. */
export function followOrganization(scope: Scope, organizationId: number): Observable<Organization> {
  const { organizationsById$ } = scope.service('TavrikOrganizationService')
  const known = peek(organizationsById$)[organizationId] as Organization
  const organization$ = ObservableValue<Organization>(known)
  let asked = 0
  async function complete(): Promise<void> {
    const question = ++asked
    try {
      const details = await scope.service('TavrikStore').organization({ id: organizationId }).loadDetails()
      // An older answer can come last.
      if (!scope.isEnded && question === asked) organization$.setValue({ ...peek(organization$), ...details })
    } catch (error) {
      console.warn('The details of an organization are unknown', error)
    }
  }
  void complete()
  scope.own(
    organizationsById$.onChange(all => {
      const next = all[organizationId]
      if (!next) return
      organization$.setValue({ ...peek(organization$), ...next })
      void complete()
    }),
  )
  return organization$.readOnly()
}

type Switches = 'hideActivitiesInMode' | 'installableApps'

/**
 * Several switches of one setting, which is sent as a whole. Each waits for the one before and builds on its answer: the
 * record may still be without it, and would take it back.
 */
export function makeSwitches(scope: Scope, organization$: Observable<Organization>, name: Switches) {
  const { updateSettings } = scope.service('TavrikOrganizationService')
  let answered: Organization | undefined
  let last: Promise<unknown> = Promise.resolve()
  return (key: string, isOn: boolean): Promise<Organization> => {
    const change = last.then(async () => {
      const told = peek(organization$)
      const { settings } = answered && (answered.updated_at ?? '') > (told.updated_at ?? '') ? answered : told
      const changed: OrganizationSettings = { [name]: { ...settings[name], [key]: isOn } }
      answered = await updateSettings({ organizationId: told.id, settings: changed })
      return answered
    })
    last = change.catch(() => {})
    return change
  }
}
