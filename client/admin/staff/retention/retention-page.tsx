import type { Chart } from 'chart.js'
import { component, ObservableValue, peek, text } from '#client/core'
import { Button, DialogToggle, Icon, multiSelectDialog, NumberInput, Refused, Segments, tip } from '#client/ui'
import { type OriginProvider, originProviders, type RetentionRow } from '#contract/staff'
import { apps } from '#shared/apps/apps'
import { ConsoleChart, type Plot } from '../charts/console-chart'
import { ChoiceButton, localDay, makeAsking, makeNotices, QueryLine, Waiting, wholeNumber } from '../parts'
import {
  formatPercentage,
  formatPeriodUnit,
  getExplanation,
  getHeaderTitle,
  getPercentageStyle,
  getRowSubTitle,
  getRowTitle,
  getValueTitle,
  headerOf,
  periodEndOf,
  rangeOf,
  registrationLines,
  retentionLines,
  shareOf,
  type Unit,
  units,
} from './cohorts'

const plotTypes = [
  { value: 'matrix', title: 'Matrix' },
  { value: 'chart', title: 'Chart' },
  { value: 'registration', title: 'Registration' },
] as const
type PlotType = (typeof plotTypes)[number]['value']
const originNames: Record<OriginProvider, string> = {
  none: 'None',
  scim: 'SCIM',
  saml: 'SAML',
  invitation: 'Invitation',
}
const origins = originProviders.map(id => ({ id, name: originNames[id] }))
const dateTypes = [{ type: 'end' }, { type: 'start' }] as const
type DateType = (typeof dateTypes)[number]['type']

const getTitleForPeriodDateType = (type: DateType, { translateId }: Unit) =>
  `${text(translateId)}${type === 'start' ? ' into the future' : ' into the past'}`

/** Who registered when, and how many of them came back later. */
export const RetentionPage = component('adminRetention', (_, scope) => {
  const http = scope.service('HttpService')
  const dialogs = scope.service('TavrikUiDialogService')
  const { availableLanguages } = scope.service('TavrikLanguageService')
  const { getAppName, getAppIconClassNames } = scope.service('SharedAppLogic')
  const { failure } = makeNotices(scope)
  const { isLoading$, ask } = makeAsking(scope)
  const today = localDay(new Date())

  const periodUnit$ = ObservableValue<Unit>(units[0])
  const periodDate$ = ObservableValue(today)
  const periodDateType$ = ObservableValue<DateType>('end')
  const periodY$ = ObservableValue<number | null>(28)
  const periodX$ = ObservableValue<number | null>(10)
  const selectedLanguage$ = ObservableValue<(typeof availableLanguages)[number] | null>(null)
  const selectedApp$ = ObservableValue<{ type: string } | null>(null)
  const selectedOriginProviders$ = ObservableValue<readonly { id: OriginProvider; name: string }[]>(origins)
  const selectedPlotType$ = ObservableValue<PlotType>('matrix')
  const aggregation$ = ObservableValue<number | null>(7)
  /** With the unit in which it was counted: another one may have been chosen since. */
  const retention$ = ObservableValue<{ rows: readonly RetentionRow[]; unit: Unit } | null>(null)

  function reloadRetentionData(): void {
    const unit = peek(periodUnit$)
    const [periodX, periodY] = [periodX$, periodY$].map(value$ => wholeNumber(peek(value$) ?? 0) || 0) as [
      number,
      number,
    ]
    const periodEnd = periodEndOf(peek(periodDate$) || today, peek(periodDateType$), periodY, unit.unit)
    void ask(
      () =>
        http.ask('POST admin/retention', {
          language: peek(selectedLanguage$)?.key,
          appType: peek(selectedApp$)?.type,
          periodEnd,
          periodX,
          periodY,
          periodUnit: unit.unit,
          originProviders: peek(selectedOriginProviders$).map(({ id }) => id),
        }),
      ({ retention }) => retention$.setValue({ rows: retention, unit }),
    ).catch(error => failure('Retention data could not be loaded.', error))
  }
  scope.own(
    ObservableValue.stream(
      [selectedLanguage$, selectedApp$, periodUnit$, selectedOriginProviders$],
      reloadRetentionData,
    ),
  )

  let chart: Chart | undefined
  const showDatasets = (isShown: boolean) => {
    for (const index of chart?.data.datasets.keys() ?? []) chart?.setDatasetVisibility(index, isShown)
    chart?.update()
  }
  const plot$ = scope.ComputedObservableValue((): Plot => {
    const { rows, unit } = retention$.getValue() ?? { rows: [], unit: units[0] }
    const points = { pointRadius: 5, pointHoverRadius: 10, fill: false }
    if (selectedPlotType$.getValue() === 'registration')
      return {
        type: 'line',
        data: { datasets: registrationLines(rows, unit).map(line => ({ ...line, ...points })) },
        options: { scales: { x: { offset: true }, y: { beginAtZero: true } } },
      } as unknown as Plot
    const lines = retentionLines(rows, wholeNumber(aggregation$.getValue() ?? 0), unit)
    return {
      type: 'line',
      data: { datasets: lines.map(line => ({ ...line, ...points })) },
      options: {
        scales: {
          x: { offset: true },
          y: { suggestedMin: 0, suggestedMax: 100, ticks: { callback: (value: number) => `${value}%` } },
        },
        plugins: {
          tooltip: {
            callbacks: {
              label: ({ dataset, raw }: { dataset: { label: string }; raw: { y: number; count: number } }) =>
                `${dataset.label}: ${raw.y}% (${raw.count})`,
            },
          },
        },
      },
    } as unknown as Plot
  })

  const drawSentence = () => (
    <>
      <span class="tavrik-staff__number">
        <NumberInput value$={periodY$} label="Cohorts" />
      </span>
      <ChoiceButton
        dialogs={dialogs}
        shown={getTitleForPeriodDateType(periodDateType$.getValue(), periodUnit$.getValue())}
        given={{
          key: 'type',
          options: dateTypes,
          initialOption: dateTypes.find(({ type }) => type === periodDateType$.getValue()),
          getTitleForOption: ({ type }) => getTitleForPeriodDateType(type, periodUnit$.getValue()),
        }}
        onChoose={option => option && periodDateType$.setValue(option.type)}
      />
      from
      <input
        class="ui-input"
        type="date"
        aria-label="Date"
        value={periodDate$.getValue()}
        onInput={({ currentTarget }) => periodDate$.setValue(currentTarget.value)}
      />
      compared over
      <span class="tavrik-staff__number">
        <NumberInput
          value$={periodX$}
          label={`${formatPeriodUnit(periodUnit$.getValue())} to compare`}
          placeholder={`${formatPeriodUnit(periodUnit$.getValue())} to compare`}
        />
      </span>
      {text(periodUnit$.getValue().translateId)}
      <Button type="submit" kind="primary" isBusy={isLoading$.getValue()}>
        Load
      </Button>
    </>
  )

  const drawFilters = () => {
    const selected = selectedOriginProviders$.getValue()
    return (
      <>
        <ChoiceButton
          isQuiet
          dialogs={dialogs}
          shown={formatPeriodUnit(periodUnit$.getValue())}
          given={{
            key: 'unit',
            title: 'Period',
            options: units,
            initialOption: periodUnit$.getValue(),
            getTitleForOption: formatPeriodUnit,
          }}
          onChoose={unit => unit && periodUnit$.setValue(unit)}
        />
        <ChoiceButton
          isQuiet
          dialogs={dialogs}
          shown={selectedLanguage$.getValue()?.name ?? 'All languages'}
          given={{
            key: 'key',
            displayKey: 'name',
            title: 'Language',
            nullable: true,
            nullOptionTitle: 'All languages',
            options: availableLanguages,
            initialOption: selectedLanguage$.getValue(),
          }}
          onChoose={language => selectedLanguage$.setValue(language)}
        />
        <ChoiceButton
          isQuiet
          dialogs={dialogs}
          shown={selectedApp$.getValue() ? getAppName(selectedApp$.getValue()?.type ?? '') : 'All apps'}
          given={{
            key: 'type',
            title: 'App',
            nullable: true,
            nullOptionTitle: 'All apps',
            options: Object.values(apps) as { type: string }[],
            initialOption: selectedApp$.getValue(),
            getTitleForOption: ({ type }) => getAppName(type),
            getIconClassNamesForOption: ({ type }) => getAppIconClassNames(type),
          }}
          onChoose={app => selectedApp$.setValue(app)}
        />
        <DialogToggle
          opens={() =>
            multiSelectDialog(
              dialogs,
              { key: 'id', displayKey: 'name', title: 'Origin Providers', options: origins, initialOptions: selected },
              { mode: 'dropdown' },
            )
          }
          onResult={chosen => selectedOriginProviders$.setValue(chosen)}
        >
          <Button kind="quiet">
            {selected.length === 1 ? '1 Origin' : `${selected.length} Origins`}
            <Icon name="chevron-down" />
          </Button>
        </DialogToggle>
      </>
    )
  }

  const drawMatrix = (rows: readonly RetentionRow[], unit: Unit) => {
    const range = rangeOf(rows)
    const header = headerOf(rows)
    return (
      <div class="tavrik-staff__cohorts ui-scroll" style={{ '--columns': header.length }}>
        <table>
          <thead>
            <tr>
              <th scope="col">
                <small>Registered in</small>
                All cohorts
              </th>
              {header.map(({ count, total }, offset) => (
                <th key={offset} scope="col">
                  <small>{getHeaderTitle(offset, unit)}</small>
                  {formatPercentage(count, total, 1)}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.map(row => (
              <tr key={row.date}>
                <th scope="row">
                  {getRowTitle(row.date, unit)} <span class="ui-muted">{getRowSubTitle(row.date, unit)}</span>
                </th>
                {row.values.map((cell, offset) => {
                  const { background, isDeep } = getPercentageStyle(offset, shareOf(cell.count, row.total), range)
                  return (
                    <td
                      key={cell.date}
                      style={{ background }}
                      data-deep={isDeep || undefined}
                      {...tip(getExplanation(cell, row, unit))}
                    >
                      {offset === 0 ? cell.count : formatPercentage(cell.count, row.total)}
                      <small>{getValueTitle(cell.date, unit)}</small>
                    </td>
                  )
                })}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    )
  }
  const drawScale = (rows: readonly RetentionRow[]) => {
    const [smallest, largest] = rangeOf(rows)
    return (
      smallest <= largest && (
        <span class="tavrik-staff__scale ui-secondary">
          {formatPercentage(smallest, 1)}
          <span />
          {formatPercentage(largest, 1)} still active
        </span>
      )
    )
  }

  return () => {
    const shown = retention$.getValue()
    const type = selectedPlotType$.getValue()
    return (
      <section class="tavrik-staff__page">
        <QueryLine onLoad={reloadRetentionData}>
          {drawSentence()}
          <span class="ui-push" />
          <Segments
            label="Plot"
            value={type}
            options={plotTypes}
            onChange={chosen => selectedPlotType$.setValue(chosen)}
          />
        </QueryLine>
        <div class="tavrik-staff__query tavrik-staff__query--filters">
          {drawFilters()}
          <span class="ui-push" />
          {type === 'matrix' && shown && drawScale(shown.rows)}
          {type === 'chart' && (
            <span class="tavrik-staff__sentence">
              Aggregation:
              <span class="tavrik-staff__number">
                <NumberInput value$={aggregation$} label="Cohorts in each point" />
              </span>
              {formatPeriodUnit(shown?.unit ?? periodUnit$.getValue())}
            </span>
          )}
          {type !== 'matrix' && (
            <>
              <Button kind="quiet" onPress={() => showDatasets(false)}>
                Hide all
              </Button>
              <Button kind="quiet" onPress={() => showDatasets(true)}>
                Show all
              </Button>
            </>
          )}
        </div>
        {!shown && (isLoading$.getValue() ? <Waiting /> : <Refused name="FAILED" onTryAgain={reloadRetentionData} />)}
        {shown && type === 'matrix' && drawMatrix(shown.rows, shown.unit)}
        {shown && type !== 'matrix' && (
          <ConsoleChart label="Retention" plot={plot$.getValue()} onMade={made => (chart = made)} />
        )}
      </section>
    )
  }
})
