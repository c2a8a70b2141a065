import { isEqual } from 'es-toolkit'
import { ignoreCancel, isCancel, type Observable, ObservableValue, peek, text } from '#client/core'
import {
  Button,
  DialogContent,
  DialogHeader,
  defineDialog,
  isConfirmed,
  ListRow,
  ListRowInput,
  ListSection,
} from '#client/ui'
import type { Organization, OrganizationSettings } from '#contract/organizations'

type Restrictions = OrganizationSettings['ipAddressRestrictions']

const normalized = (address: string) => address.trim().toLowerCase()
/** "203.0.113.0/24", "2001:db8::1". */
function isAddress(text: string): boolean {
  const [, address = '', length = '0'] = /^([\da-f.:]+)(?:\/(\d{1,3}))?$/.exec(text) ?? []
  if (address.includes(':')) return URL.canParse(`http://[${address}]`) && Number(length) <= 128
  return /^(\d{1,3}\.){3}\d{1,3}$/.test(address) && URL.canParse(`http://${address}`) && Number(length) <= 32
}

/** From which network addresses the organization can be used. Nothing counts before the whole list is saved. */
export const OrganizationIpRestrictionsDialog = defineDialog<{ organization$: Observable<Organization> }, null>(
  'OrganizationIpRestrictionsDialog',
  { isForm: false },
  ({ organization$ }, scope, $dialog) => {
    const { id: organizationId, settings } = peek(organization$)
    const addresses$ = ObservableValue<readonly string[]>(settings.ipAddressRestrictions?.[0]?.addresses ?? [])
    const address$ = ObservableValue('')
    const isSaving$ = ObservableValue(false)

    const add = (address: string) => addresses$.setValue([...new Set([...peek(addresses$), address])])
    const remove = (address: string) => addresses$.setValue(peek(addresses$).filter(each => each !== address))
    function addTyped(): void {
      const address = normalized(peek(address$))
      if (!isAddress(address)) return
      add(address)
      address$.setValue('')
    }
    async function addCurrent(): Promise<void> {
      if (peek(isSaving$)) return
      // Nothing is added without a connection, and everything that was added stays.
      const current = await scope
        .service('TavrikStore')
        .getCurrentIP()
        .catch(() => undefined)
      if (current) add(current.ip)
    }

    /** Whether it was written. What went wrong is said. */
    async function write(ipAddressRestrictions: NonNullable<Restrictions>): Promise<boolean> {
      isSaving$.setValue(true)
      try {
        await scope
          .service('TavrikOrganizationService')
          .updateSettings({ organizationId, settings: { ipAddressRestrictions } })
        return true
      } catch (error) {
        if (isCancel(error)) return false
        const { description, message } = error as { description?: string; message: string }
        const title = text('IP_RESTRICTIONS_COULD_NOT_BE_SAVED')
        await scope
          .service('TavrikConfirmService')
          .alert({ title, text: description ?? message })
          .catch(ignoreCancel)
        return false
      } finally {
        isSaving$.setValue(false)
      }
    }
    const readSaved = () => peek(organization$).settings.ipAddressRestrictions?.[0]?.addresses ?? []
    /** Whether nothing is left to save. */
    async function save(): Promise<boolean> {
      // An address that still stands in the field is meant, too.
      addTyped()
      if (peek(address$).trim() || peek(isSaving$)) return false
      if (!peek(addresses$).length) {
        if (readSaved().length) await lift()
        return false
      }
      const isSaved = await write([{ addresses: [...peek(addresses$)] }])
      if (isSaved) scope.service('ToastService').success(text('IP_RESTRICTIONS_WERE_SAVED')).setToastTimeout(3000)
      return isSaved
    }
    async function lift(): Promise<void> {
      const question = scope.service('TavrikConfirmService').confirm({
        title: text('DISABLE_IP_RESTRICTIONS'),
        text: text('DISABLE_IP_RESTRICTIONS_CONFIRMATION'),
        okButtonText: text('BUTTONS.REMOVE'),
        okButtonClass: 'tavrik-button--danger',
      })
      if (!(await isConfirmed(question))) return
      if (await write([])) await $dialog.finish(null)
    }
    const hasChanges = () => peek(address$).trim() !== '' || !isEqual([...peek(addresses$)], [...readSaved()])
    scope.own(scope.service('TavrikGlobalEventService').confirmUnsavedChangesBeforeUnload(hasChanges))
    $dialog.setCloseHandler(async ({ isSubmit, reasonToClose, reject }) => {
      // The button that leads back is a submit, too.
      if (isSubmit && reasonToClose !== $dialog.reasonsToClose.backButtonClicked) {
        // It stays open: other addresses may follow.
        await save()
        return
      }
      const isWanted =
        hasChanges() && (await isConfirmed(scope.service('TavrikConfirmService').confirmUnsavedChanges()))
      if (!isWanted || (await save())) reject()
    })

    return () => {
      const addresses = addresses$.getValue()
      const typed = normalized(address$.getValue())
      const isEnabled = Boolean(organization$.getValue().settings.ipAddressRestrictions?.length)
      return (
        <>
          <DialogHeader title={text('IP_RESTRICTIONS')} submit={text('BUTTONS.SAVE')} />
          <DialogContent>
            <ListSection header={text('IP_RESTRICTIONS_ALLOWED')} footer={text('IP_RESTRICTIONS_HINT')}>
              {addresses.map(address => (
                <ListRow
                  key={address}
                  title={address}
                  actions={
                    <Button
                      kind="quiet"
                      size="s"
                      icon="x"
                      label={text('IP_RESTRICTIONS_REMOVE', { address })}
                      onPress={() => remove(address)}
                    />
                  }
                />
              ))}
              {!addresses.length && <ListRow title={text('IP_RESTRICTIONS_NONE')} />}
              <ListRowInput
                label={text('IP_RESTRICTIONS_ADDRESS')}
                hint={typed ? undefined : text('IP_RESTRICTIONS_ADDRESS_HINT')}
                value$={address$}
                error={typed && !isAddress(typed) ? text('INVALID_IP_ADDRESS') : undefined}
                onEnter={addTyped}
                right={
                  <Button disabled={!isAddress(typed)} onPress={addTyped}>
                    {text('BUTTONS.ADD')}
                  </Button>
                }
              />
              <ListRow
                kind="action"
                icon="plus"
                title={text('IP_RESTRICTIONS_ADD_CURRENT')}
                isDisabled={isSaving$.getValue()}
                onPress={() => void addCurrent()}
              />
            </ListSection>
            {isEnabled && (
              <Button kind="quiet-danger" disabled={isSaving$.getValue()} onPress={() => void lift()}>
                {text('DISABLE_IP_RESTRICTIONS_ACTION')}
              </Button>
            )}
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    OrganizationIpRestrictionsDialog: typeof OrganizationIpRestrictionsDialog
  }
}
