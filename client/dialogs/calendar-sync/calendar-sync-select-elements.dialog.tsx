import { ObservableValue, peek, text } from '#client/core'
import { findLazyService } from '#client/shell'
import { DialogForm, DialogHeader, defineDialog, Empty, Field, Loaded, load, Select } from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import {
  type CalendarSyncAddonService,
  getPossibleDateElements,
  getPossibleTextfieldElements,
} from './calendar-sync-service'

type Connection = Omit<
  Parameters<CalendarSyncAddonService['connectCalendarWithList']>[1],
  'titleElementId' | 'dateElementId' | 'descriptionElementId'
>

/** Which fields of a list hold what events say. Then both are connected. */
export const CalendarSyncSelectElementsDialog = defineDialog<{ list: List; connection: Connection }, unknown>(
  'CalendarSyncSelectElementsDialog',
  { size: 'medium', isForm: true, isWizard: true },
  ({ list$, connection$ }, scope, $dialog) => {
    const openService = findLazyService(
      scope,
      'TavrikCalendarSyncAddonService',
    ) as () => Promise<CalendarSyncAddonService>
    const listId = peek(list$).id
    const selectedTitleElement$ = ObservableValue<number | undefined>(undefined)
    const selectedDateElement$ = ObservableValue<number | undefined>(undefined)
    const selectedDescriptionElement$ = ObservableValue<number | null>(null)
    const loaded = load(scope, async () => {
      const elements = await scope.service('TavrikStore').elements({ listId }).load()
      const texts = getPossibleTextfieldElements(elements)
      const dates = getPossibleDateElements(elements)
      selectedTitleElement$.setValue(texts.find(({ isPrimary }) => isPrimary)?.id)
      selectedDateElement$.setValue(dates[0]?.id)
      return texts.length && dates.length ? { texts, dates } : null
    })
    let isBusy = false

    $dialog.onConfirm(async resolve => {
      const titleElementId = peek(selectedTitleElement$)
      const dateElementId = peek(selectedDateElement$)
      if (isBusy || titleElementId === undefined || dateElementId === undefined) return
      isBusy = true
      try {
        const service = await openService()
        const descriptionElementId = peek(selectedDescriptionElement$)
        const mapping = { titleElementId, dateElementId, descriptionElementId }
        resolve(await service.connectCalendarWithList(listId, { ...peek(connection$), ...mapping }))
        scope.service('ToastService').success(text('LIST_ADD_ONS.CALENDAR_SYNC.CONNECTED'))
      } catch {
        // The service has told why. What was chosen stays.
      } finally {
        isBusy = false
      }
    })

    const toOptions = (elements: readonly ListElement[], taken?: number | null) =>
      elements.map(({ id, name }) => ({ value: id, title: name, isDisabled: id === taken }))

    return () => (
      <>
        <DialogHeader
          title={text('LIST_ADD_ONS.CALENDAR_SYNC.NAME')}
          submit={text('LIST_ADD_ONS.CALENDAR_SYNC.CONNECT')}
        />
        <DialogForm>
          <Loaded
            of={loaded}
            empty={<Empty icon="calendar-off" title={text('LIST_ADD_ONS.CALENDAR_SYNC.MISSING_ELEMENTS')} />}
          >
            {found =>
              found && (
                <div class="ui-form">
                  <Field label={text('LIST_ADD_ONS.CALENDAR_SYNC.TITLE_ELEMENT')}>
                    <Select<number | undefined>
                      value$={selectedTitleElement$}
                      options={toOptions(found.texts, selectedDescriptionElement$.getValue())}
                    />
                  </Field>
                  <Field label={text('LIST_ADD_ONS.CALENDAR_SYNC.DATE_ELEMENT')}>
                    <Select<number | undefined> value$={selectedDateElement$} options={toOptions(found.dates)} />
                  </Field>
                  <Field label={text('LIST_ADD_ONS.CALENDAR_SYNC.DESCRIPTION_ELEMENT')}>
                    <Select<number | null>
                      value$={selectedDescriptionElement$}
                      options={[
                        { value: null, title: text('NO_SELECTION') },
                        ...toOptions(found.texts, selectedTitleElement$.getValue()),
                      ]}
                    />
                  </Field>
                </div>
              )
            }
          </Loaded>
        </DialogForm>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CalendarSyncSelectElementsDialog: typeof CalendarSyncSelectElementsDialog
  }
}
