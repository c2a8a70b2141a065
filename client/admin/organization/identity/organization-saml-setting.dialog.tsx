import './identity.css'
import { isCancel, type Observable, ObservableValue, peek, text } from '#client/core'
import {
  Button,
  DialogContent,
  DialogHeader,
  defineDialog,
  Form,
  isConfirmed,
  ListSection,
  Loaded,
  load,
  makeForm,
  Notice,
  SubmitButton,
  TextAreaField,
  TextField,
} from '#client/ui'
import type { BodyOf } from '#contract/define'
import { isWebAddress } from '#contract/links'
import type { Organization } from '#contract/organizations'
import { CopiedRow } from './copied-row'

const fields = ['samlLoginUrl', 'samlEntityId', 'samlCertificate'] as const
type Typed = Record<(typeof fields)[number], string>

/** By organization: people go back and forth to look things up, and find what they had typed. */
const drafts = new Map<number, Typed>()

/** Connects the organization with an identity provider: each has to be told of the other. */
export const OrganizationSamlSettingDialog = defineDialog<{ organization$: Observable<Organization> }>(
  'OrganizationSamlSettingDialog',
  { isForm: false },
  ({ organization$ }, scope) => {
    const { id: organizationId, ...stored } = peek(organization$)
    const organizations = scope.service('TavrikOrganizationService')
    const addresses = load(scope, () =>
      scope.service('HttpService').ask('GET organizations/:organizationId/identity-addresses', { organizationId }),
    )
    const begun: Partial<Typed> = drafts.get(organizationId) ?? {}
    const typed = {
      samlLoginUrl: ObservableValue(begun.samlLoginUrl ?? stored.samlLoginUrl ?? ''),
      samlEntityId: ObservableValue(begun.samlEntityId ?? stored.samlEntityId ?? ''),
      samlCertificate: ObservableValue(begun.samlCertificate ?? stored.samlCertificate ?? ''),
    }
    const readTyped = () => Object.fromEntries(fields.map(name => [name, peek(typed[name]).trim()])) as Typed
    const hasChanges = () => fields.some(name => peek(typed[name]).trim() !== (peek(organization$)[name] ?? ''))
    scope.own(scope.service('TavrikGlobalEventService').confirmUnsavedChangesBeforeUnload(hasChanges))
    scope.own(() => (hasChanges() ? drafts.set(organizationId, readTyped()) : drafts.delete(organizationId)))
    const updateError$ = ObservableValue('')
    const form = makeForm(scope)

    async function send(config: BodyOf<'PUT organizations/:organizationId/saml'>): Promise<void> {
      updateError$.setValue('')
      try {
        const saved = await organizations.updateSAMLConfig({ organizationId, config })
        for (const name of fields) typed[name].setValue(saved[name] ?? '')
      } catch (error) {
        // Whoever doesn't type their password changes nothing.
        if (isCancel(error)) return
        const { description, message } = error as { description?: string; message: string }
        updateError$.setValue(description ?? message)
      }
    }
    const switchOn = () => send({ samlIsEnabled: true, ...readTyped() })
    async function switchOff(): Promise<void> {
      const question = scope.service('TavrikConfirmService').confirm({
        title: text('SAML_DISABLE_CONFIRM_TITLE'),
        text: text('SAML_DISABLE_CONFIRM_MESSAGE'),
        okButtonText: text('BUTTONS.DISABLE'),
      })
      if (await isConfirmed(question)) await send({ samlIsEnabled: false })
    }

    const drawFields = () => {
      const missing = (name: (typeof fields)[number]) =>
        typed[name].getValue().trim() ? undefined : text('ERROR_MESSAGES.CANNOT_BE_EMPTY')
      const isAddress = isWebAddress(typed.samlLoginUrl.getValue().trim())
      return (
        <Form of={form} onSubmit={switchOn}>
          <TextField
            label={text('IDENTITY.LOGIN_URL')}
            value$={typed.samlLoginUrl}
            error={isAddress ? undefined : text('ERROR_MESSAGES.MUST_BE_A_VALID_URL')}
            attributes={{ inputMode: 'url', spellcheck: false }}
          />
          <TextField
            label={text('IDENTITY.PROVIDER_ENTITY_ID')}
            value$={typed.samlEntityId}
            error={missing('samlEntityId')}
            attributes={{ spellcheck: false }}
          />
          <TextAreaField
            label={text('IDENTITY.CERTIFICATE')}
            hint={text('IDENTITY.CERTIFICATE_HINT')}
            value$={typed.samlCertificate}
            error={missing('samlCertificate')}
          />
          {drawFailure()}
          <SubmitButton>{text('IDENTITY.SWITCH_ON')}</SubmitButton>
        </Form>
      )
    }
    const drawFailure = () => updateError$.getValue() && <Notice kind="error">{updateError$.getValue()}</Notice>
    const drawPresent = ({ samlLoginUrl, samlEntityId, samlCertificate }: Organization) => (
      <>
        <ListSection header={text('IDENTITY.FROM_PROVIDER')} footer={text('IDENTITY.FROM_PROVIDER_HINT')}>
          <CopiedRow title={text('IDENTITY.LOGIN_URL')} value={samlLoginUrl ?? ''} />
          <CopiedRow title={text('IDENTITY.PROVIDER_ENTITY_ID')} value={samlEntityId ?? ''} />
          <CopiedRow title={text('IDENTITY.CERTIFICATE')} value={samlCertificate ?? ''} />
        </ListSection>
        {drawFailure()}
        <p class="tavrik-identity__end">
          <Button kind="quiet-danger" onPress={() => void switchOff()}>
            {text('SAML_SWITCH_OFF')}
          </Button>
        </p>
      </>
    )

    return () => {
      const organization = organization$.getValue()
      const isOn = organization.samlIsEnabled === true
      return (
        <>
          <DialogHeader title={text('SSO_AUTH_TITLE')} />
          <DialogContent>
            <Loaded of={addresses}>
              {({ entityId, consumerUrl, signInUrl }) => (
                <>
                  {isOn && (
                    <ListSection header={text('IDENTITY.FOR_MEMBERS')} footer={text('IDENTITY.SIGN_IN_URL_HINT')}>
                      <CopiedRow title={text('IDENTITY.SIGN_IN_URL')} value={signInUrl} />
                    </ListSection>
                  )}
                  <ListSection header={text('IDENTITY.FOR_PROVIDER')}>
                    <CopiedRow title={text('IDENTITY.ENTITY_ID')} value={entityId} />
                    <CopiedRow title={text('IDENTITY.CONSUMER_URL')} value={consumerUrl} />
                  </ListSection>
                </>
              )}
            </Loaded>
            {isOn ? (
              drawPresent(organization)
            ) : (
              <section class="ui-section tavrik-identity__provider">
                <div class="ui-section__header">
                  <h3>{text('IDENTITY.FROM_PROVIDER')}</h3>
                </div>
                {drawFields()}
              </section>
            )}
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    OrganizationSamlSettingDialog: typeof OrganizationSamlSettingDialog
  }
}
