import { component, ObservableValue, peek } from '#client/core'
import { Button, Checkbox, NumberInput, Refused } from '#client/ui'
import type { ActiveUser } from '#contract/staff'
import { apps } from '#shared/apps/apps'
import { ConsoleChart, stackedDays } from '../charts/console-chart'
import { ChoiceButton, QueryLine, startOfDaysAgo, Waiting, wholeNumber } from '../parts'
import { activeByDay, countActive } from './active-users'

/** Who was active in the last days, and how many of them were new. */
export const ActiveUsersPage = component('adminActiveUsers', (_, scope) => {
  const http = scope.service('HttpService')
  const dialogs = scope.service('TavrikUiDialogService')
  const { getAppName, getAppIconClassNames } = scope.service('SharedAppLogic')
  const { since, after } = peek(scope.service('TavrikUrlService').state$).params
  const activeSinceDays$ = ObservableValue<number | null>(wholeNumber(since) || 5)
  const registeredDays$ = ObservableValue<number | null>(wholeNumber(after) || 0)
  const splitDays$ = scope.DebouncedObservableValue(registeredDays$, 500)
  const includeHotTableCount$ = ObservableValue(false)
  const hotTableCount$ = ObservableValue<number | string | null>('-')
  const selectedAppType$ = ObservableValue<string | null>(null)
  const loading$ = ObservableValue(false)
  const hasFailed$ = ObservableValue(false)
  const loaded$ = ObservableValue<{ users: readonly ActiveUser[]; days: number } | null>(null)

  async function reload(): Promise<void> {
    const days = wholeNumber(peek(activeSinceDays$) ?? 0)
    if (peek(loading$) || !(days >= 0)) return
    loading$.setValue(true)
    try {
      const { users, hotTableCount } = await http.ask('GET admin/active-user-data', {
        activeAfter: startOfDaysAgo(days).toISOString(),
        includeHotTableCount: peek(includeHotTableCount$),
      })
      loaded$.setValue({ users, days })
      hotTableCount$.setValue(hotTableCount)
    } catch {
      // What was there before stays, and the service has noted why.
      hasFailed$.setValue(true)
    } finally {
      loading$.setValue(false)
    }
  }
  void reload()

  const split$ = scope.ComputedObservableValue(() => ({
    registeredDays: wholeNumber(splitDays$.getValue() ?? 0) || 0,
    appType: selectedAppType$.getValue(),
  }))
  const plot$ = scope.ComputedObservableValue(() => {
    const { users, days } = loaded$.getValue() ?? { users: [], days: 0 }
    return { type: 'bar' as const, data: activeByDay(users, days, split$.getValue()), options: stackedDays }
  })
  const allApps = Object.values(apps)
  const drawResult = () => {
    if (loaded$.getValue()) return <ConsoleChart label="Active users by day" plot={plot$.getValue()} />
    if (loading$.getValue()) return <Waiting />
    return hasFailed$.getValue() && <Refused name="FAILED" onTryAgain={reload} />
  }
  return () => (
    <section class="tavrik-staff__page">
      <QueryLine onLoad={reload}>
        Users who were active in the last
        <span class="tavrik-staff__number">
          <NumberInput value$={activeSinceDays$} label="Days of activity" />
        </span>
        days
        <Checkbox value$={includeHotTableCount$}>with the count of hot tables</Checkbox>
        <Button type="submit" kind="primary" isBusy={loading$.getValue()}>
          Load
        </Button>
      </QueryLine>
      <div class="tavrik-staff__query tavrik-staff__query--filters">
        <ChoiceButton
          isQuiet
          dialogs={dialogs}
          shown={selectedAppType$.getValue() ? getAppName(selectedAppType$.getValue() as string) : 'All'}
          given={{
            key: 'type',
            title: 'Apps',
            nullable: true,
            nullOptionTitle: 'All',
            options: allApps,
            initialOption: allApps.find(({ type }) => type === selectedAppType$.getValue()),
            getTitleForOption: ({ type }) => getAppName(type),
            getIconClassNamesForOption: ({ type }) => getAppIconClassNames(type),
          }}
          onChoose={app => selectedAppType$.setValue(app?.type ?? null)}
        />
        <span class="tavrik-staff__sentence">
          split by whether they registered before
          <span class="tavrik-staff__number">
            <NumberInput value$={registeredDays$} label="Days since the registration" />
          </span>
          days ago
        </span>
        <span class="ui-push" />
        <span class="ui-number">
          {loaded$.getValue() && countActive(loaded$.getValue()?.users ?? [], split$.getValue())}
        </span>
        <span class="ui-number ui-secondary">Hot tables: {hotTableCount$.getValue() ?? '-'}</span>
      </div>
      {drawResult()}
    </section>
  )
})
