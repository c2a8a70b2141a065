import './identity.css'
import { getLocale, type Observable, ObservableValue, peek, text } from '#client/core'
import {
  Button,
  DialogContent,
  DialogHeader,
  defineDialog,
  isConfirmed,
  ListRow,
  ListSection,
  Loaded,
  load,
  Notice,
  SwitchRow,
} from '#client/ui'
import type { Organization } from '#contract/organizations'
import { CopiedRow } from './copied-row'

/** Lets a directory manage accounts and groups, with a secret that is shown once. */
export const OrganizationScimSettingsDialog = defineDialog<{ organization$: Observable<Organization> }>(
  'OrganizationScimSettingsDialog',
  { isForm: false },
  ({ organization$ }, scope) => {
    const { id: organizationId } = peek(organization$)
    const organizations = scope.service('TavrikOrganizationService')
    const confirming = scope.service('TavrikConfirmService')
    const addresses = load(scope, () =>
      scope.service('HttpService').ask('GET organizations/:organizationId/identity-addresses', { organizationId }),
    )
    /** Lives as long as this page, and nowhere else. */
    const secret$ = ObservableValue('')

    /** The service says what went wrong. */
    async function resetSecret(): Promise<void> {
      const isReplaced = Boolean(peek(organization$).scimSecretCreated_at)
      const question = () =>
        confirming.confirm({
          title: text('IDENTITY.SECRET_REPLACE'),
          text: text('IDENTITY.SECRET_REPLACE_TEXT'),
          okButtonText: text('IDENTITY.SECRET_REPLACE_IT'),
        })
      if (isReplaced && !(await isConfirmed(question()))) return
      const { secret } = await organizations.generateSCIMSecret({ organizationId })
      secret$.setValue(secret)
    }
    async function deleteSecret(): Promise<void> {
      const question = confirming.confirmDelete({
        title: text('IDENTITY.SECRET_DELETE_TITLE'),
        text: text('IDENTITY.SECRET_DELETE_TEXT'),
        okButtonText: text('IDENTITY.SECRET_DELETE'),
      })
      if (!(await isConfirmed(question))) return
      await organizations.deleteSCIMSecret({ organizationId })
      secret$.setValue('')
    }
    const sayDate = (date: string) =>
      new Intl.DateTimeFormat(getLocale(), { dateStyle: 'medium' }).format(new Date(date))

    const drawSecret = (createdAt: string | null | undefined) =>
      secret$.getValue() ? (
        <CopiedRow title={text('IDENTITY.SECRET')} value={secret$.getValue()} />
      ) : (
        <ListRow
          title={text('IDENTITY.SECRET')}
          subTitle={
            createdAt ? text('IDENTITY.SECRET_SINCE', { date: sayDate(createdAt) }) : text('IDENTITY.SECRET_NONE')
          }
        />
      )
    return () => {
      const { scimIsEnabled, scimSecretCreated_at } = organization$.getValue()
      const isOn = scimIsEnabled === true
      return (
        <>
          <DialogHeader title="SCIM 2.0" />
          <DialogContent>
            <ListSection>
              <SwitchRow
                title={text('IDENTITY.SCIM_SWITCH')}
                subTitle={text('IDENTITY.SCIM_HINT')}
                value={isOn}
                onChange={isEnabled =>
                  organizations.updateSCIMConfig({ organizationId, config: { scimIsEnabled: isEnabled } })
                }
              />
            </ListSection>
            {isOn && (
              <>
                <Loaded of={addresses}>
                  {({ scimUrl }) => (
                    <ListSection header={text('IDENTITY.FOR_DIRECTORY')}>
                      <CopiedRow title={text('IDENTITY.SCIM_URL')} value={scimUrl} />
                      {drawSecret(scimSecretCreated_at)}
                      <ListRow kind="action" icon="key" title={text('IDENTITY.SECRET_NEW')} onPress={resetSecret} />
                    </ListSection>
                  )}
                </Loaded>
                {secret$.getValue() && (
                  <div class="tavrik-identity__end">
                    <Notice kind="warning">{text('IDENTITY.SECRET_ONCE')}</Notice>
                  </div>
                )}
                {scimSecretCreated_at && (
                  <p class="tavrik-identity__end">
                    <Button kind="quiet-danger" onPress={deleteSecret}>
                      {text('IDENTITY.SECRET_DELETE')}
                    </Button>
                  </p>
                )}
              </>
            )}
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    OrganizationScimSettingsDialog: typeof OrganizationScimSettingsDialog
  }
}
