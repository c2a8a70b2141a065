import { emailError, sayError } from '#client/account'
import { ObservableValue, peek, text } from '#client/core'
import {
  CheckboxRow,
  DialogForm,
  DialogHeader,
  defineDialog,
  ListSection,
  makeForm,
  Notice,
  TextField,
} from '#client/ui'
import type { User } from '#contract/users'
import { findEmailAddresses, isEmailAddress } from '#shared/text/email-address'
import { validateFullname } from '#shared/text/names'
import { guessName } from './guess-name'

export interface Invitation {
  name: string
  email: string
  inviteToOrganization: boolean
}
/** Answers with who was invited. */
export type SendInvitation = (invitation: Invitation) => Promise<User>

interface InviteMemberInput {
  name?: string
  email?: string
  /** Into which people can be invited as well. */
  organizationId?: number | null
  /** The dialog stays until it is sent, with all that was typed. Without this the caller sends it. */
  send?: SendInvitation
}

/** Who is copied from a mail brings the name along: "Ana Sol <ana@x.org>". */
function readGiven(name = '', typed = ''): { name: string; email: string } {
  const [email = '', another] = findEmailAddresses(typed)
  if (!email || another) return { name: name.trim(), email: typed.trim() }
  const [before = ''] = typed.split(email)
  return { name: name.trim() || before.replace(/[<("]|mailto:/g, '').trim(), email }
}

/** Somebody who is not here yet: a name and an address. */
export const InviteMemberDialog = defineDialog<InviteMemberInput, { invite: Invitation; user?: User }>(
  'InviteMemberDialog',
  { size: 'small' },
  (props, scope, $dialog) => {
    const given = readGiven(peek(props.name$), peek(props.email$))
    const hasAddress = isEmailAddress(given.email)
    const name$ = ObservableValue(given.name || (hasAddress ? guessName(given.email) : ''))
    const email$ = ObservableValue(given.email)
    const joins$ = ObservableValue(true)
    const failure$ = ObservableValue<unknown>(undefined)
    const form = makeForm(scope)
    const organizationId = peek(props.organizationId$) ?? undefined
    const organizations = scope.service('TavrikOrganizationService')
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const mayJoin = () =>
      organizationId !== undefined &&
      hasPermissionsInResource({ organizationId, permissions: ['createOrganizationAccesses'] })

    /** Whoever leaves the name out means the one in the address. */
    const nameOf = (name: string, email: string) => name.trim() || guessName(email)
    function describeName(): string | undefined {
      const name = nameOf(name$.getValue(), email$.getValue())
      const problem = validateFullname(name)
      return problem ? text(name ? problem : 'SHARING.NAME_MISSING') : undefined
    }

    const describeEmail = (email: string) =>
      findEmailAddresses(email).length > 1 ? text('SHARING.ONE_ADDRESS') : emailError(email)

    $dialog.onConfirm(async resolve => {
      name$.setValue(nameOf(peek(name$), peek(email$)))
      failure$.setValue(undefined)
      if (!form.check()) return
      const invite = {
        name: peek(name$).trim(),
        email: peek(email$).trim(),
        inviteToOrganization: mayJoin() && peek(joins$),
      }
      try {
        resolve({ invite, user: await props.send(invite) })
      } catch (error) {
        failure$.setValue(error)
      }
    })

    return () => {
      const organization = organizations.organizationsById$.getValue()[organizationId ?? Number.NaN]
      const failure = failure$.getValue()
      return (
        <>
          <DialogHeader title={text('ADD_MEMBER_DIALOG.INVITE_MEMBER')} submit={text('SHARING.INVITE')} />
          <DialogForm of={form}>
            <TextField
              label={text('SHARING.EMAIL')}
              type="email"
              value$={email$}
              error={describeEmail(email$.getValue())}
              autofocus={hasAddress ? undefined : { onMobile: true }}
            />
            <TextField
              label={text('SHARING.NAME')}
              value$={name$}
              error={describeName()}
              autofocus={hasAddress ? { onMobile: true, selectText: true } : undefined}
            />
            {organizationId !== undefined && <p class="ui-field__hint">{text('SHARING.BECOMES_ADMINISTRATOR')}</p>}
            {mayJoin() && organization && (
              <ListSection>
                <CheckboxRow
                  title={text('SHARING.ALSO_INTO_ORGANIZATION', { organization: organization.name })}
                  value$={joins$}
                />
              </ListSection>
            )}
            {failure !== undefined && (
              <Notice kind="error">{text('SHARING.NOT_INVITED', { why: sayError(failure) })}</Notice>
            )}
          </DialogForm>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    InviteMemberDialog: typeof InviteMemberDialog
  }
}
