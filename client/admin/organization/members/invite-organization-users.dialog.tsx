import { uniqBy } from 'es-toolkit'
import { joinNames, ObservableValue, peek, text } from '#client/core'
import { guessName } from '#client/sharing'
import { getTranslatedErrorMessage } from '#client/shell'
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
import type { Organization } from '#contract/organizations'
import { TavrikError } from '#shared/errors/errors'
import { findEmailAddresses, isEmailAddress } from '#shared/text/email-address'
import { createUUID } from '#shared/utils/random'
import { noRole, offerRoles, selectRole, storedRoles } from '../roles'
import { accountMaker } from './make-account'

interface InviteInput {
  organization: Organization
  /** To begin with. */
  emails?: readonly string[]
}
type Step = { email: string; problem?: string }

function sayWhy(error: TavrikError, isManaged: boolean): string {
  if (error.key === 'UNKNOWN_ERROR') return text('ADMINISTRATION.NOT_INVITED')
  // Such as of a colleague who comes back: nobody takes over an account without its owner.
  if (error.key === 'RESOURCE_ALREADY_EXISTS' && isManaged)
    return text('ADMINISTRATION.HAS_ACCOUNT', { option: text('ADMINISTRATION.MANAGED_ACCOUNTS') })
  return getTranslatedErrorMessage(error.toRecord())
}

/** People write several as they do in a mail: "ana@x.org, ben@x.org". */
const splitAddresses = (typed: string) => typed.split(/[\s,;]+/).filter(Boolean)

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
    const makeAccount = accountMaker(store, organizationId)
    const isMultiUser = organizations.isMultiUserOrganization(organization)
    const mayManage = isMultiUser && organization.allowManualProvisioning !== false
    const given = (peek(emails$) ?? []).flatMap(typed => {
      const found = findEmailAddresses(typed)
      return found.length > 1 ? found : typed
    })
    const addresses$ = ObservableValue<readonly Step[]>((given.length ? given : ['']).map(email => ({ email })))
    const isManaged$ = ObservableValue(mayManage)
    const role$ = ObservableValue(isMultiUser ? noRole : (storedRoles[0] ?? noRole))
    const places$ = ObservableValue<readonly ResourceOption[]>([])
    const lacksPlace$ = ObservableValue(false)
    const isBusy$ = ObservableValue(false)
    /** Errors come with the first attempt, not while somebody is still typing. */
    const isTried$ = ObservableValue(false)
    /** What an earlier attempt has done already is not done again: the server would refuse it. */
    const done = new Map<string, unknown>()
    async function once<T>(step: string, work: () => Promise<T>): Promise<T> {
      if (!done.has(step)) done.set(step, await work())
      return done.get(step) as T
    }

    const isWrong = (typed: string) => !splitAddresses(typed).every(isEmailAddress)
    /** Empty fields are left out, unless there is nothing else. */
    const lacksAddress = (typed: string) =>
      isWrong(typed) || addresses$.getValue().every(({ email }) => !splitAddresses(email).length)
    const change = (index: number, email: string) =>
      addresses$.setValue(peek(addresses$).map((each, place) => (place === index ? { email } : each)))
    /** Each of several addresses gets a field, without the name beside it. */
    function pasteAddresses(event: ClipboardEvent, index: number): void {
      const copied = event.clipboardData?.getData('text/plain') ?? ''
      const pasted = findEmailAddresses(copied)
      if (!pasted.length || pasted[0] === copied.trim()) return
      event.preventDefault()
      const typed = peek(addresses$)[index]?.email.trim() ?? ''
      const others = /[,;]$/.test(typed) ? splitAddresses(typed) : []
      const addresses = peek(addresses$).toSpliced(index, 1, ...[...others, ...pasted].map(email => ({ email })))
      addresses$.setValue(addresses.filter(({ email }) => email.trim()))
    }

    async function bringIn(email: string): Promise<{ uuid: string }> {
      const name = guessName(email) || `${text('ORGANIZATION_GUEST')} ${email.split('@')[0]}`
      const role = peek(role$)
      const roleId = role.id === noRole.id ? undefined : role.id
      if (!peek(isManaged$)) {
        const invited = { organizationId, email, name, roleId }
        return once(`${email} came`, async () => (await organizations.inviteUserToOrganization(invited)).user)
      }
      const user = await once(`${email} came`, () => makeAccount({ name, email }))
      const access = { uuid: createUUID(), userId: user.id }
      if (roleId)
        await once(`${email} has a role`, () =>
          store.dispatch(store.organizationAccesses({ organizationId }).create({ ...access, roleId }), {
            waitForServerResponse: true,
          }),
        )
      return user
    }
    async function invite(email: string): Promise<void> {
      const { uuid: userUUID } = await bringIn(email)
      const admit = async ({ type, resource }: ResourceOption) => {
        const id = resource.id
        const access = { uuid: createUUID(), userUUID }
        try {
          await store.dispatch(
            type === 'list'
              ? store.listAccesses({ listId: id }).create(access)
              : store.workspaceAccesses({ workspaceId: id }).create(access),
            { waitForServerResponse: true, manualErrorHandling: true },
          )
        } catch (error) {
          // Whoever pastes the addresses of everybody means the new ones among them.
          if (TavrikError.from(error).key !== 'RESOURCE_ALREADY_EXISTS') throw error
        }
      }
      await Promise.all(
        peek(places$).map(place => once(`${email} ${place.type} ${place.resource.id}`, () => admit(place))),
      )
    }

    $dialog.onConfirm(async resolve => {
      const typed = peek(addresses$).flatMap(({ email }) => splitAddresses(email))
      const wanted = uniqBy(typed, email => email.toLowerCase())
      if (peek(isBusy$)) return
      isTried$.setValue(true)
      lacksPlace$.setValue(!peek(places$).length)
      if (!wanted.length || peek(lacksPlace$) || peek(addresses$).some(({ email }) => isWrong(email))) return
      isBusy$.setValue(true)
      const ends = await Promise.allSettled(wanted.map(invite))
      isBusy$.setValue(false)
      const failed = ends.flatMap((end, index): Step[] =>
        end.status === 'rejected'
          ? [{ email: wanted[index] as string, problem: sayWhy(TavrikError.from(end.reason), peek(isManaged$)) }]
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
      const addresses = addresses$.getValue()
      const role = role$.getValue()
      const places = places$.getValue()
      return (
        <>
          <DialogHeader title={text('SHARE_DIALOG.ACTIONS.INVITE')} submit={text('SHARING.INVITE')} />
          <DialogContent>
            {/* It holds for all whose addresses follow, however many. */}
            <ListSection footer={text(role.descriptionTranslateId)}>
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
            </ListSection>
            <Form onSubmit={() => $dialog.submit()}>
              {addresses.map(({ email, problem }, index) => (
                <Field
                  key={index}
                  label={text('ADD_MEMBER_DIALOG.EMAIL')}
                  error={problem ?? (lacksAddress(email) ? text('REGISTER.ERROR_MESSAGES.EMAIL_INVALID') : undefined)}
                  showErrors={isTried$.getValue() || undefined}
                >
                  <Input
                    type="email"
                    value={email}
                    onChange={value => change(index, value)}
                    attributes={{ onPaste: event => pasteAddresses(event, index) }}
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
                  right={joinNames(places.map(({ resource }) => resource.name)) || text('ADMINISTRATION.CHOOSE')}
                  opens="page"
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
