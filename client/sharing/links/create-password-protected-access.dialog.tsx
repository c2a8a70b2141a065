import { sayError } from '#client/account'
import { ignoreCancel, joinNames, ObservableValue, peek, text } from '#client/core'
import {
  DialogForm,
  DialogHeader,
  defineDialog,
  Field,
  FormErrorMessage,
  ListRow,
  ListSection,
  type MenuItems,
  MenuToggle,
  makeForm,
  Notice,
  PasswordInput,
  TextField,
} from '#client/ui'
import type { Access } from '#contract/accesses'
import type { List } from '#contract/lists'
import { getUniversalDateTime } from '#shared/dates/zones'
import { roles } from '#shared/people/roles'
import { createUUID } from '#shared/utils/random'
import { rolesFor } from '../members/list-access-details.dialog'
import { RestrictionRows } from '../restrictions/restriction-rows'
import { type Expiry, expiries, findEnd, getDaysOf, getTomorrow } from './expiry'

/** A link for whoever knows its password, without an account. Answers with its access. */
export const CreatePasswordProtectedAccessDialog = defineDialog<{ list: List }, Access | undefined>(
  'CreatePasswordProtectedAccessDialog',
  { size: 'medium' },
  ({ list$ }, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const { formatDate } = scope.service('FormatService')
    const list = peek(list$)
    const getNow = () => getUniversalDateTime({ timezone: scope.service('AuthenticationService').getTimezone() })()
    const earliest = getTomorrow(getNow())

    const name$ = ObservableValue('')
    const password$ = ObservableValue('')
    const roleId$ = ObservableValue<string>(roles.readOnlyListUser.id)
    const expiry$ = ObservableValue<Expiry>('never')
    const custom$ = ObservableValue(earliest)
    const entryRestrictions$ = ObservableValue<Access['entryRestrictions']>(null)
    const elementRestrictions$ = ObservableValue<Access['elementRestrictions']>(null)
    const failure$ = ObservableValue<unknown>(undefined)
    const form = makeForm(scope)
    /** The same at every attempt: one whose answer got lost has made the link all the same. */
    const uuid = createUUID()

    /** Whoever wants to show their photos made a view for them, and sent a link without it. */
    const privateViews$ = ObservableValue('')
    scope.own(
      store
        .listViews({ listId: list.id })
        .stream(views =>
          privateViews$.setValue(joinNames(views.filter(({ isPublic }) => !isPublic).map(({ name }) => name))),
        ),
    )

    const getEnd = () => findEnd(expiry$.getValue(), custom$.getValue(), getNow())
    const pastEnd$ = scope.ComputedObservableValue(() => {
      const end = getEnd()
      return end && Temporal.ZonedDateTime.compare(end, earliest) < 0 ? text('SHARING.ENDS_TOO_EARLY') : undefined
    })

    $dialog.onConfirm(async resolve => {
      failure$.setValue(undefined)
      if (!form.check()) return
      const entryRestrictions = peek(entryRestrictions$)
      const elementRestrictions = peek(elementRestrictions$)
      const access = {
        uuid,
        roleId: peek(roleId$),
        ...(entryRestrictions && { entryRestrictions }),
        ...(elementRestrictions && { elementRestrictions }),
        provider: 'password' as const,
        providerData: {
          name: peek(name$),
          password: peek(password$),
          expires_at: getEnd()?.toInstant().toString({ smallestUnit: 'millisecond' }) ?? null,
        },
      }
      try {
        const accesses = await store.dispatch(store.listAccesses({ listId: list.id }).create(access), {
          waitForServerResponse: true,
          manualErrorHandling: true,
        })
        resolve(accesses?.find(made => made.uuid === uuid))
      } catch (error) {
        failure$.setValue(error)
      }
    })

    const nameOf = (expiry: Expiry): string => {
      const days = getDaysOf(expiry)
      if (days) return text('SHARING.AFTER_DAYS', { days })
      return text(expiry === 'never' ? 'SHARING.NEVER' : 'SHARING.ON_A_DAY')
    }
    async function chooseDay(): Promise<void> {
      expiry$.setValue('custom')
      const chosen = await dialogs.show(
        'DateEditDialog',
        {
          title: text('SHARING.ON_A_DAY'),
          date: peek(custom$),
          minDate: earliest,
          hasTime: false,
          showHasTime: false,
          showEndDate: false,
          showDuration: false,
          showReminder: false,
          showClearDate: false,
        },
        { containerKey: $dialog.containerKey },
      )
      if (chosen?.date) custom$.setValue(chosen.date)
    }
    const getExpiries = (): MenuItems =>
      expiries.map(expiry => ({
        title: nameOf(expiry),
        isSelected: expiry === expiry$.getValue(),
        hasMore: expiry === 'custom',
        onPress: () => (expiry === 'custom' ? void chooseDay().catch(ignoreCancel) : expiry$.setValue(expiry)),
      }))
    const getRoles = (): MenuItems =>
      rolesFor({ provider: 'password' }).map(({ id, translateId, descriptionTranslateId }) => ({
        title: text(translateId),
        subtitle: text(descriptionTranslateId),
        isSelected: id === roleId$.getValue(),
        onPress: () => roleId$.setValue(id),
      }))

    return () => {
      const end = getEnd()
      const failure = failure$.getValue()
      const role = roles[roleId$.getValue() as keyof typeof roles]
      return (
        <>
          <DialogHeader title={text('SHARING.PASSWORD_LINK')} submit={text('BUTTONS.CREATE')} />
          <DialogForm of={form}>
            <TextField
              label={text('SHARING.NAME')}
              hint={text('SHARING.LINK_NAME_HINT')}
              value$={name$}
              error={name$.getValue() ? undefined : text('SHARING.NAME_MISSING')}
              autofocus={{ onMobile: true }}
            />
            <Field
              label={text('SHARING.PASSWORD')}
              error={password$.getValue() ? undefined : text('SHARING.PASSWORD_MISSING')}
            >
              <PasswordInput value$={password$} isNew />
            </Field>
            <ListSection
              footer={
                end ? text('SHARING.ENDS_ON', { date: formatDate(end.epochMilliseconds) }) : text('SHARING.ENDS_NEVER')
              }
            >
              <MenuToggle items={getRoles} isAtEnd>
                <ListRow
                  tag="button"
                  title={text('SHARING.WHO_HAS_IT')}
                  right={text(role.translateId)}
                  opens="dropdown"
                />
              </MenuToggle>
              <MenuToggle items={getExpiries} isAtEnd>
                <ListRow
                  tag="button"
                  title={text('SHARING.ENDS')}
                  right={nameOf(expiry$.getValue())}
                  opens="dropdown"
                />
              </MenuToggle>
            </ListSection>
            <FormErrorMessage message$={pastEnd$} />
            {privateViews$.getValue() && (
              <Notice>{text('SHARING.PRIVATE_VIEWS', { views: privateViews$.getValue() })}</Notice>
            )}
            <RestrictionRows
              list={list}
              roleId={roleId$.getValue()}
              entryRestrictions$={entryRestrictions$}
              elementRestrictions$={elementRestrictions$}
            />
            {failure !== undefined && (
              <Notice kind="error">{text('SHARING.LINK_NOT_MADE', { why: sayError(failure) })}</Notice>
            )}
          </DialogForm>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CreatePasswordProtectedAccessDialog: typeof CreatePasswordProtectedAccessDialog
  }
}
