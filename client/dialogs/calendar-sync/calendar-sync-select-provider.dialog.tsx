import { device, ObservableValue, peek, text } from '#client/core'
import { describeError, findLazyService, tavrikIsInsideDesktopShell } from '#client/shell'
import { DialogContent, DialogHeader, defineDialog, Field, Form, makeForm, Notice, Select, TextField } from '#client/ui'
import type { CalendarAuthorization, CalendarProviderId } from '#contract/calendar-connections'
import type { List, Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { type CalendarSyncAddonService, calendarProviders } from './calendar-sync-service'

interface Input {
  list?: List | null
  /** Where a new list is made, when there is none to be connected. */
  workspace?: Workspace | null
}

function sayNotAvailable(): string | undefined {
  if (device.isPhone) return text('LIST_ADD_ONS.CALENDAR_SYNC.NO_SETUP_ON_MOBILE')
  return tavrikIsInsideDesktopShell ? text('LIST_ADD_ONS.CALENDAR_SYNC.NO_SETUP_IN_DESKTOP_APP') : undefined
}

/** Whose calendar it is. Its owner lets the server in, in a window of the provider. */
export const CalendarSyncSelectProviderDialog = defineDialog<Input, unknown>(
  'CalendarSyncSelectProviderDialog',
  { size: 'medium', isForm: true, isWizard: true },
  ({ list$, workspace$ }, scope, $dialog) => {
    const openService = findLazyService(
      scope,
      'TavrikCalendarSyncAddonService',
    ) as () => Promise<CalendarSyncAddonService>
    const list = peek(list$) ?? null
    const isListImport = !list
    const notAvailableReason = sayNotAvailable()
    const listName$ = ObservableValue('')
    const selectedProvider$ = ObservableValue(calendarProviders.find(({ disabled }) => !disabled)?.id)
    const problem$ = ObservableValue<string | undefined>(undefined)
    const isAuthorizing$ = ObservableValue(false)
    const form = makeForm(scope)
    /** For as long as this page is open: going back and on opens no second window. */
    let authorization: CalendarAuthorization | undefined

    // Browsers open a window only soon after a press.
    openService().catch(() => {})

    async function authorizeProvider(): Promise<void> {
      const provider = peek(selectedProvider$) as CalendarProviderId | undefined
      if (notAvailableReason || !provider || peek(isAuthorizing$) || !form.check()) return
      problem$.setValue(undefined)
      isAuthorizing$.setValue(true)
      try {
        if (authorization?.provider !== provider) authorization = await (await openService()).oAuthCalendars(provider)
      } catch (error) {
        const why =
          error instanceof TavrikError ? describeError(error) : text('LIST_ADD_ONS.CALENDAR_SYNC.NOT_AUTHORIZED')
        problem$.setValue(why)
        return
      } finally {
        isAuthorizing$.setValue(false)
      }
      void scope.service('TavrikUiDialogService').show(
        'CalendarSyncSelectCalendarDialog',
        {
          authorization,
          list,
          workspace: peek(workspace$) ?? null,
          listPrototype: isListImport ? { name: peek(listName$).trim() } : null,
        },
        { containerKey: $dialog.containerKey },
      )
    }
    // Nobody waits for it here: until this is done the dialog would take no other press.
    $dialog.setCloseHandler(({ isCancel, reasonToClose, reject }) => {
      if (isCancel || reasonToClose === $dialog.reasonsToClose.backButtonClicked) reject()
      else void authorizeProvider()
    })

    return () => (
      <>
        <DialogHeader
          title={text('LIST_ADD_ONS.CALENDAR_SYNC.NAME')}
          submit={notAvailableReason ? undefined : text('LIST_ADD_ONS.CALENDAR_SYNC.CONTINUE')}
        />
        <DialogContent>
          {notAvailableReason ? (
            <Notice>{notAvailableReason}</Notice>
          ) : (
            <Form of={form} onSubmit={() => $dialog.submit()}>
              {problem$.getValue() && <Notice kind="error">{problem$.getValue()}</Notice>}
              {isListImport && <TextField label={text('PLACES.NAME')} value$={listName$} isRequired />}
              <Field
                label={text('LIST_ADD_ONS.CALENDAR_SYNC.PROVIDER')}
                hint={text('LIST_ADD_ONS.CALENDAR_SYNC.PROVIDER_HINT')}
              >
                <Select
                  value$={selectedProvider$}
                  options={calendarProviders.map(({ id, name, disabled }) => ({
                    value: id,
                    title: name,
                    isDisabled: disabled,
                  }))}
                />
              </Field>
              {isAuthorizing$.getValue() && (
                <Notice icon="external-link">{text('LIST_ADD_ONS.CALENDAR_SYNC.IN_WINDOW')}</Notice>
              )}
            </Form>
          )}
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CalendarSyncSelectProviderDialog: typeof CalendarSyncSelectProviderDialog
  }
}
