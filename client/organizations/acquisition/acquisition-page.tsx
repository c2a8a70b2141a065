import { AccountSheet, makeAttempts, Problem } from '#client/account'
import { component, ObservableValue, peek, text } from '#client/core'
import { Button, Form, isConfirmed, SubmitButton, TextField } from '#client/ui'

/** Behind the link in the mail by which an organization asks for somebody's account. */
export const AcquisitionPage = component<{ given: { hash: string; organizationId?: string } }>(
  'tavrikOrganizationAcquisitionPage',
  ({ given$ }, scope) => {
    const store = scope.service('TavrikStore')
    const urls = scope.service('TavrikUrlService')
    const { organizationsById$ } = scope.service('TavrikOrganizationService')
    const organizationId = Number(peek(given$).organizationId)
    const typed$ = ObservableValue('')
    const { attempt, sayProblem } = makeAttempts({ HASH_INVALID: 'ORGANIZATION_ACQUISITION.NOT_YOURS' })
    const getTitle = () => {
      const name = organizationsById$.getValue()[organizationId]?.name
      return name ? text('JOIN_ORGANIZATION', { organization: name }) : text('JOIN_ORGANIZATION.UNNAMED')
    }
    const leave = (reload: boolean) =>
      urls.goToState({ name: 'index', options: { inherit: false, location: 'replace', reload } })

    const join = () =>
      attempt(async () => {
        const question = scope.service('TavrikConfirmService').confirm({
          title: getTitle(),
          text: text('ORGANIZATION_ACQUISITION_CONFIRM_MESSAGE'),
          okButtonText: text('JOIN_ORGANIZATION.SUBMIT'),
          okButtonClass: 'tavrik-button--danger',
        })
        if (!(await isConfirmed(question))) return
        await store.confirmOrganizationAcquisition({ hash: peek(given$).hash, organizationId })
        await leave(true)
      })

    return () => {
      const phrase = text('ORGANIZATION_ACQUISITION_CONFIRMATION_TEXT')
      const isRight = typed$.getValue().trim().toLowerCase() === phrase.toLowerCase()
      return (
        <AccountSheet title={getTitle()} lead={text('ORGANIZATION_ACQUISITION_CONFIRM_MESSAGE')}>
          <Form onSubmit={join}>
            <TextField
              label={text('ORGANIZATION_ACQUISITION.TYPE', { phrase })}
              value$={typed$}
              error={isRight ? undefined : text('ORGANIZATION_ACQUISITION_CONFIRMATION_INVALID', { phrase })}
              autofocus
            />
            <Problem>{sayProblem()}</Problem>
            <SubmitButton>{text('JOIN_ORGANIZATION.SUBMIT')}</SubmitButton>
          </Form>
          <p>
            <Button kind="quiet" onPress={() => void leave(false)}>
              {text('JOIN_ORGANIZATION.REFUSE')}
            </Button>
          </p>
        </AccountSheet>
      )
    }
  },
)
