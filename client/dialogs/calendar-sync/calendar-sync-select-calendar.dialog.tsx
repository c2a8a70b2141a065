import { ObservableValue, peek, text } from '#client/core'
import { findLazyService } from '#client/shell'
import { Button, DialogForm, DialogHeader, DialogToggle, defineDialog, Field, Select } from '#client/ui'
import type { CalendarAuthorization } from '#contract/calendar-connections'
import type { List, Workspace } from '#contract/lists'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import {
  type CalendarSyncAddonService,
  getFormattedFromDate,
  type SynchronizationMode,
  synchronizationModes,
} from './calendar-sync-service'

interface Input {
  authorization: CalendarAuthorization
  list: List | null
  workspace: Workspace | null
  /** Of the list that is made from the calendar. */
  listPrototype: { name: string } | null
}

const newCalendarId = 'tavrik-calendar-sync-create-calendar'

/** Which calendar, or a new one, and from when on. A new list is made from it at once. */
export const CalendarSyncSelectCalendarDialog = defineDialog<Input, unknown>(
  'CalendarSyncSelectCalendarDialog',
  { size: 'medium', isForm: true, isWizard: true },
  (props, scope, $dialog) => {
    const openService = findLazyService(
      scope,
      'TavrikCalendarSyncAddonService',
    ) as () => Promise<CalendarSyncAddonService>
    const { calendars, profile, provider, refreshToken } = peek(props.authorization$)
    const list = peek(props.list$)
    const workspace = peek(props.workspace$)
    const listPrototype = peek(props.listPrototype$)
    const dialogs = scope.service('TavrikUiDialogService')
    const formats = scope.service('FormatService')
    const name = listPrototype?.name ?? list?.name ?? ''
    const selectedCalendar$ = ObservableValue(newCalendarId)
    const selectedSyncMode$ = ObservableValue<SynchronizationMode>('from-today')
    const selectedCustomDate$ = ObservableValue(Temporal.Now.zonedDateTimeISO().startOfDay())
    let isBusy = false

    /** The same at every attempt: one whose answer got lost has made the list all the same, and maybe its calendar. */
    const uuid = createUUID()
    async function createListFromCalendar(): Promise<List> {
      const service = await openService()
      return service.createListFromCalendar(workspace?.id as number, {
        ...chosen(),
        listPrototype: { uuid, name, defaultViewModus: viewTypes.CALENDAR, resourceType: 'database' },
      })
    }
    const chosen = () => {
      const id = peek(selectedCalendar$)
      return {
        provider,
        refreshToken,
        ...(id === newCalendarId ? { calendarName: name } : { calendarId: id }),
        fromDate: getFormattedFromDate(peek(selectedSyncMode$), peek(selectedCustomDate$)),
      }
    }
    const selectCalendarElements = () =>
      void dialogs.show(
        'CalendarSyncSelectElementsDialog',
        { list: list as List, connection: chosen() },
        { containerKey: $dialog.containerKey },
      )

    $dialog.onConfirm(async resolve => {
      if (list) return selectCalendarElements()
      if (isBusy) return
      isBusy = true
      try {
        const made = await createListFromCalendar()
        resolve(made)
        void scope.service('TavrikUrlService').goToResourceState({ list: made })
      } catch {
        // The service has told why. What was chosen stays.
      } finally {
        isBusy = false
      }
    })

    const pickDate = () => {
      const picking = dialogs.createDialog(
        'DateEditDialog',
        {
          title: text('LIST_ADD_ONS.CALENDAR_SYNC.MODI.CUSTOM'),
          date: peek(selectedCustomDate$),
          hasTime: false,
          showHasTime: false,
          showEndDate: false,
          showDuration: false,
          reminder: null,
          showReminder: false,
          showClearDate: false,
        },
        { mode: 'dropdown' },
      )
      return picking
    }
    const setCustomDate = (result: unknown) => {
      const { date } = (result ?? {}) as { date?: Temporal.ZonedDateTime | null }
      if (date) selectedCustomDate$.setValue(date)
    }

    return () => (
      <>
        <DialogHeader
          title={text('LIST_ADD_ONS.CALENDAR_SYNC.NAME')}
          submit={text(list ? 'LIST_ADD_ONS.CALENDAR_SYNC.CONTINUE' : 'IMPORT.CREATE_LIST')}
        />
        <DialogForm>
          <Field label={text('LIST_ADD_ONS.CALENDAR_SYNC.SYNCHRONIZED_CALENDAR')} hint={profile.name}>
            <Select
              value$={selectedCalendar$}
              options={[
                {
                  value: newCalendarId,
                  title: text('LIST_ADD_ONS.CALENDAR_SYNC.CREATE_NEW_GOOGLE_CALENDAR', { name }),
                },
                ...calendars.map(({ id, name: title, connectedListUUID }) => ({
                  value: id,
                  title: connectedListUUID
                    ? text('LIST_ADD_ONS.CALENDAR_SYNC.ALREADY_CONNECTED', { name: title })
                    : title,
                  isDisabled: Boolean(connectedListUUID),
                })),
              ]}
            />
          </Field>
          <Field label={text('LIST_ADD_ONS.CALENDAR_SYNC.SYNC_MODE')}>
            <Select
              value$={selectedSyncMode$}
              options={synchronizationModes.map(({ id, translateId }) => ({ value: id, title: text(translateId) }))}
            />
          </Field>
          {selectedSyncMode$.getValue() === 'custom' && (
            <div>
              <DialogToggle opens={pickDate} onResult={setCustomDate}>
                <Button icon="calendar">
                  {formats.formatDate(selectedCustomDate$.getValue().toPlainDate().toString())}
                </Button>
              </DialogToggle>
            </div>
          )}
        </DialogForm>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CalendarSyncSelectCalendarDialog: typeof CalendarSyncSelectCalendarDialog
  }
}
