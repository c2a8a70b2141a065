import { type Observable, peek, text } from '#client/core'
import { findLazyService } from '#client/shell'
import { DialogContent, DialogHeader, defineDialog, ListSection, Loaded, load, SwitchRow } from '#client/ui'
import type { Organization } from '#contract/organizations'

/** With the accounts of which other sites members may sign in. */
export const OrganizationThirdPartyAuthenticationDialog = defineDialog<{ organization$: Observable<Organization> }>(
  'OrganizationThirdPartyAuthenticationDialog',
  { isForm: false },
  ({ organization$ }, scope) => {
    const service = load(scope, async () => findLazyService(scope, 'OrganizationIdentityAndProvisioningService')?.())
    return () => (
      <>
        <DialogHeader title={text('THIRD_PARTY_AUTH_TITLE')} />
        <DialogContent>
          <Loaded of={service}>
            {loaded => (
              <ListSection>
                {loaded?.getThirdPartyProviders().map(({ displayName, permissionKey }) => (
                  <SwitchRow
                    key={permissionKey}
                    title={displayName}
                    value={organization$.getValue()[permissionKey] === true}
                    onChange={isAllowed =>
                      loaded.updatePermissions({
                        organizationId: peek(organization$).id,
                        permissions: { [permissionKey]: isAllowed },
                      })
                    }
                  />
                ))}
              </ListSection>
            )}
          </Loaded>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    OrganizationThirdPartyAuthenticationDialog: typeof OrganizationThirdPartyAuthenticationDialog
  }
}
