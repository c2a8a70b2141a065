/*
 * Edits the span of a date term, either one of the offered spans or two days of the user's own.
 * The days are read from the term once, at setup, and live in two observables from then on.
 * Choosing a span and changing a day both end in set, which writes the type and both bounds
 * together.
 */
import { component, ObservableValue, peek, text } from '#client/core'
import { Button, type DateTime, DateTimeInput, DialogToggle, Icon, selectDialog } from '#client/ui'
import { dateTimeFilterModi } from '#shared/constants/data-model/filters'
import { readBound } from '#shared/dates/date-range'
import { type DateInput, getZone } from '#shared/dates/zones'
import { getDateFilterOptions } from '../../date/date-filter-options'
import { setTermValues, type TermEditorProps } from '../term-changes'

/** A span that moves along with today, or one of the user's own. */
export const DateFilter = component<TermEditorProps>('mobrinUiDateFilter', ({ filter$, term$ }, scope) => {
  const dialogs = scope.service('TavrikUiDialogService')
  const zone = getZone(scope.service('AuthenticationService').getTimezone())
  // An empty or unreadable bound becomes null, which leaves the input empty. Others are shown in
  // the zone of this user, whatever offset they were written with.
  const read = (date: DateInput | null | undefined): DateTime | null => {
    const moment = date ? readBound(date, zone) : null
    return moment === null ? null : zone.dateTime(moment)
  }
  /** With the offset, so that colleagues in other time zones get the same days. */
  const write = (date: DateTime | undefined): string | null =>
    date?.toString({ timeZoneName: 'never', smallestUnit: 'millisecond' }) ?? null
  const startDate$ = ObservableValue(read(peek(term$).dateFrom))
  const endDate$ = ObservableValue(read(peek(term$).dateTo))

  const set = (dateType: number) => {
    const isCustom = dateType === dateTimeFilterModi.CUSTOM
    // For 12 March 2031 in Berlin this gives 2031-03-12T00:00:00.000+01:00.
    const dateFrom = write(peek(startDate$)?.startOfDay())
    // The last day counts in full: the bound is one millisecond before the next day, 23:59:59.999.
    // Adding a calendar day instead of 24 hours keeps this right when the clocks change.
    const dateTo = write(peek(endDate$)?.startOfDay().add({ days: 1 }).subtract({ milliseconds: 1 }))
    // One bound is enough for a span of the user's own. Of the others, all but EVERYTIME count as
    // a value without any days.
    const isGiven = isCustom ? Boolean(dateFrom || dateTo) : dateType !== dateTimeFilterModi.EVERYTIME
    setTermValues({ filter: peek(filter$), term: peek(term$) }, { dateType, dateFrom, dateTo }, isGiven)
  }
  // Touching either day makes the span a custom one. The scope owns the listener, so it ends with
  // the component.
  scope.own(ObservableValue.onChange([startDate$, endDate$], () => set(dateTimeFilterModi.CUSTOM)))

  const getOption = () => {
    const options = getDateFilterOptions()
    // A term without a type counts as EVERYTIME, and a type that is not on offer falls back to the
    // first option.
    return (
      options.find(({ dateType }) => dateType === (term$.getValue().dateType ?? dateTimeFilterModi.EVERYTIME)) ??
      options[0]
    )
  }
  const choose = () =>
    selectDialog(
      dialogs,
      {
        options: getDateFilterOptions(),
        initialOption: getOption(),
        key: 'dateType',
        displayKey: 'name',
        groupBy: 'group',
        titleTranslateId: 'ELEMENTCATEGORIES.DATE',
      },
      { mode: 'dropdown' },
    )
  return () => (
    <>
      <DialogToggle opens={choose} onResult={({ dateType }) => set(dateType)}>
        <button type="button" class="ui-input tavrik-term__select">
          <span class="ui-truncate">{getOption()?.name}</span>
          <Icon name="selector" />
        </button>
      </DialogToggle>
      {getOption()?.dateType === dateTimeFilterModi.CUSTOM && (
        <span class="tavrik-term__days">
          <DateTimeInput value$={startDate$} label={text('FILTERS.FROM')} showNativePickerIcons />
          <DateTimeInput value$={endDate$} label={text('FILTERS.TO')} showNativePickerIcons />
          {(startDate$.getValue() || endDate$.getValue()) && (
            <Button
              kind="quiet"
              icon="x"
              label={text('FILTERS.CLEAR_DAYS')}
              onPress={() => {
                // With both days gone the term counts as empty, but its type stays CUSTOM, so the
                // two inputs remain on screen.
                startDate$.setValue(null)
                endDate$.setValue(null)
              }}
            />
          )}
        </span>
      )}
    </>
  )
})
