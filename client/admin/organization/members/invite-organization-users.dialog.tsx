import { ObservableValue, peek, text } from '#client/core'
import { guessName } from '#client/sharing'
import {
  Button,
  DialogContent,
  DialogHeader,
  DialogToggle,
  defineDialog,
  Field,
  Form,
  Input,
  ListRow,
  ListSection,
  Notice,
  type ResourceOption,
  SwitchRow,
} from '#client/ui'
import { isEmailAddress } from '#contract/accounts'
import type { Organization } from '#contract/organizations'
import { createUUID } from '#shared/utils/random'
import { noRole, offerRoles, selectRole, storedRoles } from '../roles'

interface InviteInput {
  organization: Organization
  /** To begin with. */
  emails?: readonly string[]
}
type Step = { email: string; problem?: string }

/** Several people at once, each with access to the same places. Those that could not be invited stay, to be tried again. */
export const InviteOrganizationUsersDialog = defineDialog<InviteInput, null>(
  'InviteOrganizationUsersDialog',
  { size: 'large' },
  ({ organization$, emails$ }, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const organizations = scope.service('TavrikOrganizationService')
    const organization = peek(organization$)
    const organizationId = organization.id
    const isMultiUser = organizations.isMultiUserOrganization(organization)
    const mayManage = isMultiUser && organization.allowManualProvisioning !== false
    const given = peek(emails$) ?? []
    const addresses$ = ObservableValue<readonly Step[]>((given.length ? given : ['']).map(email => ({ email })))
    const isManaged$ = ObservableValue(mayManage)
    const role$ = ObservableValue(isMultiUser ? noRole : (storedRoles[0] ?? noRole))
    const places$ = ObservableValue<readonly ResourceOption[]>([])
    const lacksPlace$ = ObservableValue(false)
    const isBusy$ = ObservableValue(false)
    /** Whom an earlier attempt has brought in already, by address: only the accesses are left to make. */
    const made = new Map<string, { uuid: string }>()

    const isWrong = (email: string) => email.trim() !== '' && !isEmailAddress(email.trim())
    const change = (index: number, email: string) =>
      addresses$.setValue(peek(addresses$).map((each, place) => (place === index ? { email } : each)))

    async function bringIn(email: string): Promise<{ uuid: string }> {
      const [name, role] = [guessName(email), peek(role$)]
      const roleId = role.id === noRole.id ? undefined : role.id
      if (!peek(isManaged$))
        return (await organizations.inviteUserToOrganization({ organizationId, email, name, roleId })).user
      const user = await store.createOrganizationUser({ organizationId, name, email })
      made.set(email, user)
      if (roleId)
        await store.dispatch(
          store.organizationAccesses({ organizationId }).create({ uuid: createUUID(), userId: user.id, roleId }),
          { waitForServerResponse: true },
        )
      return user
    }
    async function invite(email: string): Promise<void> {
      const user = made.get(email) ?? (await bringIn(email))
      made.set(email, user)
      const access = () => ({ uuid: createUUID(), userUUID: user.uuid })
      await Promise.all(
        peek(places$).map(({ type, resource }) =>
          store.dispatch(
            type === 'list'
              ? store.listAccesses({ listId: resource.id as number }).create(access())
              : store.workspaceAccesses({ workspaceId: resource.id as number }).create(access()),
            { waitForServerResponse: true },
          ),
        ),
      )
    }

    $dialog.onSubmit(async resolve => {
      const wanted = [...new Set(peek(addresses$).map(({ email }) => email.trim()))].filter(isEmailAddress)
      if (peek(isBusy$) || !wanted.length || peek(addresses$).some(({ email }) => isWrong(email))) return
      lacksPlace$.setValue(!peek(places$).length)
      if (peek(lacksPlace$)) return
      isBusy$.setValue(true)
      const ends = await Promise.allSettled(wanted.map(invite))
      isBusy$.setValue(false)
      const failed = ends.flatMap((end, index): Step[] =>
        end.status === 'rejected'
          ? [{ email: wanted[index] as string, problem: end.reason?.message || text('ADMINISTRATION.NOT_INVITED') }]
          : [],
      )
      if (!failed.length) return resolve(null)
      addresses$.setValue(failed)
    })

    const picksPlaces = () =>
      dialogs.createDialog(
        'SelectMultipleResourcesDialog',
        { initialOptions: peek(places$), organizationId },
        { containerKey: $dialog.containerKey },
      )
    return () => {
      const [addresses, role, places] = [addresses$.getValue(), role$.getValue(), places$.getValue()]
      return (
        <>
          <DialogHeader title={text('SHARE_DIALOG.ACTIONS.INVITE')} submit={text('SHARING.INVITE')} />
          <DialogContent>
            <Form onSubmit={() => $dialog.submit()}>
              {addresses.map(({ email, problem }, index) => (
                <Field
                  key={index}
                  label={text('ADD_MEMBER_DIALOG.EMAIL')}
                  error={problem ?? (isWrong(email) ? text('REGISTER.ERROR_MESSAGES.EMAIL_INVALID') : undefined)}
                  showErrors={Boolean(problem)}
                >
                  <Input
                    type="email"
                    value={email}
                    onChange={value => change(index, value)}
                    autofocus={index === addresses.length - 1}
                  />
                </Field>
              ))}
              <Button
                kind="quiet"
                icon="plus"
                onPress={() => addresses$.setValue([...peek(addresses$), { email: '' }])}
              >
                {text('ADMINISTRATION.ANOTHER_ADDRESS')}
              </Button>
            </Form>
            <ListSection footer={text('ADMINISTRATION.PLACES_HINT')}>
              <DialogToggle
                opens={picksPlaces}
                onResult={chosen => {
                  places$.setValue(chosen)
                  lacksPlace$.setValue(!chosen.length)
                }}
              >
                <ListRow
                  tag="button"
                  title={text('ADMINISTRATION.REACHES')}
                  right={places.map(({ resource }) => resource.name).join(', ') || text('ADMINISTRATION.CHOOSE')}
                  opens="page"
                />
              </DialogToggle>
              <DialogToggle
                opens={() =>
                  selectRole(dialogs, offerRoles({ organization, isMultiUser }), peek(role$), { mode: 'dropdown' })
                }
                onResult={chosen => role$.setValue(chosen)}
              >
                <ListRow
                  tag="button"
                  title={text('ADMINISTRATION.ROLE')}
                  right={text(role.translateId)}
                  opens="dropdown"
                />
              </DialogToggle>
              {mayManage && (
                <SwitchRow
                  title={text('ADMINISTRATION.MANAGED_ACCOUNTS')}
                  subTitle={text('ADMINISTRATION.MANAGED_ACCOUNTS_HINT')}
                  value$={isManaged$}
                />
              )}
            </ListSection>
            {lacksPlace$.getValue() && <Notice kind="error">{text('ADMINISTRATION.PLACE_MISSING')}</Notice>}
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    InviteOrganizationUsersDialog: typeof InviteOrganizationUsersDialog
  }
}
