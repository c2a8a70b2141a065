import { isEqual } from 'es-toolkit'
import { carryOut, component, ObservableValue, peek } from '#client/core'
import { Button, Refused, Segments, Spinner } from '#client/ui'
import { automationUnits, type StaffChartData } from '#contract/staff'
import { ConsoleChart, stackedDays } from '../charts/console-chart'
import { makeNotices, QueryLine, Waiting } from '../parts'
import { type AutomationQuery, readQuery } from './automation-query'

const units = automationUnits.map(value => ({ value, title: `${value[0]?.toUpperCase()}${value.slice(1)}s` }))

/** How many automations ran, and how many of them failed. The address says for which period. */
export const AutomationsPage = component('adminAutomations', (_, scope) => {
  const http = scope.service('HttpService')
  const { state$, goToState } = scope.service('TavrikUrlService')
  const { failure } = makeNotices(scope)
  const isLoading$ = ObservableValue(false)
  const data$ = ObservableValue<StaffChartData | null>(null)

  const readPresent = () => readQuery(peek(state$).params)
  let asked: AutomationQuery | undefined
  async function load(): Promise<void> {
    if (peek(isLoading$) || scope.isEnded) return
    isLoading$.setValue(true)
    const query = readPresent()
    asked = query
    try {
      data$.setValue((await http.ask('GET admin/automations', query)).data)
    } catch (error) {
      failure('Automation data could not be loaded.', error)
    } finally {
      isLoading$.setValue(false)
    }
    // The period was changed in the meantime.
    if (isNew()) void load()
  }
  const isNew = () => peek(state$).name === 'admin.automations' && !isEqual(readPresent(), asked)
  const settled$ = scope.DebouncedObservableValue(state$, 100)
  scope.own(settled$.onChange(() => isNew() && void load()))
  void load()

  const change = (params: Partial<Record<keyof AutomationQuery, string | null>>) =>
    carryOut(goToState({ name: 'admin.automations', params }))
  const present$ = scope.ComputedObservableValue(() => readQuery(state$.getValue().params))
  const unit$ = ObservableValue<AutomationQuery['durationUnit']>(peek(present$).durationUnit)
  scope.own(present$.onChange(({ durationUnit }) => unit$.setValue(durationUnit)))
  scope.own(
    unit$.onChange(durationUnit => {
      if (durationUnit !== peek(present$).durationUnit) change({ durationUnit, startDate: null, endDate: null })
    }),
  )
  const day = (name: 'startDate' | 'endDate', label: string) => (
    <input
      class="ui-input"
      type="date"
      aria-label={label}
      value={present$.getValue()[name].slice(0, 10)}
      onChange={({ currentTarget: { value } }) => {
        const time = name === 'startDate' ? '00:00:00.000' : '23:59:59.999'
        change({ [name]: value ? `${value}T${time}Z` : null })
      }}
    />
  )
  return () => {
    const data = data$.getValue()
    return (
      <section class="tavrik-staff__page">
        <QueryLine onLoad={load}>
          Runs from {day('startDate', 'First day')} to {day('endDate', 'Last day')}
          {isLoading$.getValue() && <Spinner />}
          <Button kind="quiet" onPress={() => change({ startDate: null, endDate: null })}>
            Latest
          </Button>
          <span class="ui-push" />
          <Segments
            label="A bar for each"
            value={unit$.getValue()}
            options={units}
            onChange={unit => unit$.setValue(unit)}
          />
        </QueryLine>
        {data && <ConsoleChart label="Automation runs" plot={{ type: 'bar', data, options: stackedDays }} />}
        {!data && (isLoading$.getValue() ? <Waiting /> : <Refused name="FAILED" onTryAgain={load} />)}
      </section>
    )
  }
})
