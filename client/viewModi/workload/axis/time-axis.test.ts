import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import { Application, applicationScope, ObservableValue } from '#client/core'
import { makeTimeAxis } from './time-axis'

test('today stays in sight for whoever looks closer, and the middle where it is out of sight', () => {
  const currentUser$ = ObservableValue({ timezone: 'UTC', settings: { startOfTheWeek: 'Mon' } })
  const application = new Application().provide('AuthenticationService', { currentUser$ } as never)
  const axis = makeTimeAxis(applicationScope(application), { unit: 'month' })
  axis.viewportWidth$.setValue(1000)
  axis.fixedWidth$.setValue(200)
  const today = axis.today$.getValue()
  const placeOf = (day: number) => axis.getX(day) - axis.scrollLeft$.getValue()
  axis.showToday({ allowAnimation: false })
  for (const unit of ['week', 'day'] as const) {
    axis.setUnit(unit)
    expect(placeOf(today)).toBeGreaterThanOrEqual(200)
    expect(placeOf(today)).toBeLessThan(1000)
  }
  axis.showDate(today + 100, { allowAnimation: false })
  const middle = axis.getDay(axis.scrollLeft$.getValue() + 600)
  for (const unit of ['week', 'day'] as const) {
    axis.setUnit(unit)
    expect(placeOf(middle)).toBeCloseTo(600)
  }
})

test('today stays where it is when weeks turn out to begin on another day', () => {
  const currentUser$ = ObservableValue({ timezone: 'UTC', settings: { startOfTheWeek: 'Mon' } })
  const application = new Application().provide('AuthenticationService', { currentUser$ } as never)
  const axis = makeTimeAxis(applicationScope(application), { unit: 'week' })
  axis.viewportWidth$.setValue(1000)
  axis.showToday({ allowAnimation: false })
  /** Of the column that it lies in. */
  const placeOfToday = () => {
    const place = axis.getX(axis.today$.getValue()) - axis.scrollLeft$.getValue()
    return Math.floor(place / axis.columnWidth$.getValue())
  }
  expect(placeOfToday()).toBe(0)
  for (const startOfTheWeek of ['Sun', 'Sat', 'Mon']) {
    currentUser$.setValue({ timezone: 'UTC', settings: { startOfTheWeek } })
    expect(placeOfToday()).toBe(0)
  }
})
