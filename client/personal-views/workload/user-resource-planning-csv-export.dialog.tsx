import { copyToClipboardWithToast, ignoreCancel, ObservableValue, peek, TavrikCSVService, text } from '#client/core'
import { describeError } from '#client/shell'
import { Button, DialogContent, DialogFooter, DialogHeader, defineDialog, ListRow, ListSection } from '#client/ui'
import {
  columnOfDay,
  daysOfColumn,
  type TimeAxis,
  type WorkloadPerson,
  type WorkloadRules,
  type WorkloadStatistics,
} from '#client/viewModi/workload'
import { dayAt, getZone, writeDay } from '#shared/dates/zones'
import { TavrikError } from '#shared/errors/errors'
import { makeWorkloadTable, usualSpans } from './workload-table'

interface Input {
  axis: TimeAxis
  people: readonly WorkloadPerson[]
  statistics: WorkloadStatistics
  rules: WorkloadRules
}

/** The hours of everybody who is shown, for a spreadsheet. */
export const UserResourcePlanningCSVExport = defineDialog<Input>(
  'UserResourcePlanningCSVExport',
  { size: 'small', isForm: false },
  (props, scope) => {
    const { unit$, isoWeekday$, today$, timezone$ } = peek(props.axis$)
    const dialogs = scope.service('TavrikUiDialogService')
    const toasts = scope.service('ToastService')
    const dates = scope.service('DateControlService')
    const unit = peek(unit$)
    const isoWeekday = peek(isoWeekday$)
    const zone = getZone(peek(timezone$))
    const columnNow = columnOfDay(peek(today$), unit, isoWeekday)
    const span$ = ObservableValue({
      firstDay: daysOfColumn(columnNow - usualSpans[unit], unit, isoWeekday).firstDay,
      lastDay: daysOfColumn(columnNow + usualSpans[unit], unit, isoWeekday).lastDay,
    })
    const delimiter$ = ObservableValue(TavrikCSVService.getDefaultExportDelimiter())
    const momentOf = (day: number) => zone.dateTime(zone.startOf(day))

    async function chooseSpan(): Promise<void> {
      const { firstDay, lastDay } = peek(span$)
      const chosen = await dialogs
        .createDialog('DateEditDialog', {
          title: text('ELEMENTCATEGORIES.DATE'),
          date: momentOf(firstDay),
          endDate: momentOf(lastDay),
          hasTime: false,
          showHasTime: false,
          showDuration: false,
          showReminder: false,
          showClearDate: false,
        })
        .open()
        .catch(ignoreCancel)
      if (!chosen?.date) return
      const dayOf = ({ epochMilliseconds }: Temporal.ZonedDateTime) => dayAt(zone.wallClock(epochMilliseconds))
      span$.setValue({ firstDay: dayOf(chosen.date), lastDay: dayOf(chosen.endDate ?? chosen.date) })
    }
    async function chooseDelimiter(): Promise<void> {
      const delimiters = TavrikCSVService.getExportDelimiters()
      const selectedDelimiter = peek(delimiter$)
      const chosen = await TavrikCSVService.getDelimiterSelectionDialog(scope, { delimiters, selectedDelimiter })
        .open()
        .catch(ignoreCancel)
      if (chosen) delimiter$.setValue(chosen)
    }
    const write = () =>
      TavrikCSVService.stringify(
        makeWorkloadTable({
          span: peek(span$),
          unit,
          isoWeekday,
          people: peek(props.people$),
          statistics: peek(props.statistics$),
          rules: peek(props.rules$),
        }),
        { delimiter: peek(delimiter$).delimiter ?? undefined },
      )
    async function take(deliver: (csv: string) => Promise<unknown>): Promise<void> {
      try {
        await deliver(await write())
      } catch (error) {
        toasts.create({ type: 'error', message: describeError(TavrikError.from(error)), showOkayButton: true })
      }
    }
    const download = (csv: string) => {
      const { firstDay, lastDay } = peek(span$)
      return scope.service('TavrikFileService').downloadBlob({
        blob: TavrikCSVService.makeCSVBlob(csv),
        filename: `${writeDay(firstDay)}--${writeDay(lastDay)}.csv`,
      })
    }

    return () => {
      const { firstDay, lastDay } = span$.getValue()
      const span = { startDate: writeDay(firstDay), endDate: writeDay(lastDay), hasTime: false }
      return (
        <>
          <DialogHeader title={text('PLANNING.EXPORT')} />
          <DialogContent>
            <ListSection>
              <ListRow
                tag="button"
                opens="dropdown"
                title={text('ELEMENTCATEGORIES.DATE')}
                right={dates.getDisplayString(span)}
                onPress={() => void chooseSpan()}
              />
              <ListRow
                tag="button"
                opens="dropdown"
                title={text('DELIMITER')}
                right={text(delimiter$.getValue().translateId)}
                onPress={() => void chooseDelimiter()}
              />
            </ListSection>
          </DialogContent>
          <DialogFooter>
            <Button icon="copy" onPress={() => void take(csv => copyToClipboardWithToast(csv, toasts))}>
              {text('BUTTONS.COPY')}
            </Button>
            <Button kind="primary" icon="download" onPress={() => void take(download)}>
              {text('PLANNING.DOWNLOAD')}
            </Button>
          </DialogFooter>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    UserResourcePlanningCSVExport: typeof UserResourcePlanningCSVExport
  }
}
