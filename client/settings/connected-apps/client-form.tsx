import { ObservableValue, peek, text } from '#client/core'
import { CheckboxRow, Field, Input, ListSection, TextField } from '#client/ui'
import { isWebAddress } from '#contract/links'
import { isRedirectAddress, type OAuthClient } from '#contract/oauth'

/** What its developer says of an application. */
export function makeClientForm(client?: OAuthClient) {
  const name$ = ObservableValue(client?.name ?? '')
  const url$ = ObservableValue(client?.url ?? '')
  const redirectUri$ = ObservableValue(client?.redirectUri ?? '')
  const privacyPolicyUrl$ = ObservableValue(client?.privacyPolicyUrl ?? '')
  const termsOfServiceUrl$ = ObservableValue(client?.termsOfServiceUrl ?? '')
  const isPublic$ = ObservableValue(client?.isPublic ?? false)
  const pageError = (address: string) =>
    address && !isWebAddress(address) ? text('OAUTH.CLIENT.NO_ADDRESS') : undefined
  const pages = [
    ['OAUTH.CLIENT.URL', url$],
    ['OAUTH.CLIENT.PRIVACY_POLICY', privacyPolicyUrl$],
    ['OAUTH.CLIENT.TERMS_OF_SERVICE', termsOfServiceUrl$],
  ] as const

  return {
    /** People see these before they trust it. */
    isTrusted: () => pages.every(([, page$]) => page$.getValue()),
    read: () => ({
      name: peek(name$).trim(),
      redirectUri: peek(redirectUri$).trim(),
      isPublic: peek(isPublic$),
      url: peek(url$) || null,
      privacyPolicyUrl: peek(privacyPolicyUrl$) || null,
      termsOfServiceUrl: peek(termsOfServiceUrl$) || null,
    }),
    draw: () => (
      <>
        <TextField label={text('OAUTH.CLIENT.NAME')} value$={name$} isRequired autofocus />
        <Field
          label={text('OAUTH.CLIENT.REDIRECT_URI')}
          hint={text('OAUTH.CLIENT.REDIRECT_URI_HINT')}
          error={isRedirectAddress(redirectUri$.getValue()) ? undefined : text('OAUTH.CLIENT.NO_ADDRESS')}
        >
          <Input value$={redirectUri$} attributes={{ inputMode: 'url', spellcheck: false }} />
        </Field>
        {pages.map(([label, page$]) => (
          <TextField
            key={label}
            label={text(label)}
            value$={page$}
            error={pageError(page$.getValue())}
            attributes={{ inputMode: 'url', spellcheck: false }}
          />
        ))}
        <ListSection footer={text('OAUTH.CLIENT.PUBLIC_HINT')}>
          <CheckboxRow title={text('OAUTH.CLIENT.PUBLIC')} value$={isPublic$} />
        </ListSection>
      </>
    ),
  }
}
