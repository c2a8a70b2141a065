import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { openTestPage } from '../../testing'

test.each([
  ['Remind me', { reminder: { offset: '1 day' } }],
  ['Add a time', { hasTime: true }],
])('after "%s", Enter saves the date with it', async (name, expected) => {
  const { application } = await openTestPage({})
  const date = Temporal.ZonedDateTime.from('2031-05-06T12:00[UTC]')
  const answer = application.get('TavrikUiDialogService').createDialog('DateEditDialog', { date }).open()
  const findButton = () => [...document.querySelectorAll('button')].find(({ textContent }) => textContent === name)
  await expect.poll(findButton).toBeDefined()
  const button = findButton() as HTMLElement
  await userEvent.click(button)
  await expect.poll(() => document.activeElement?.tagName).toBe('INPUT')
  await userEvent.keyboard('{Enter}')
  expect(await answer).toMatchObject(expected)
})

test('a day without a time gets the present one when a time is added, not midnight', async () => {
  const { application } = await openTestPage({})
  const timezone = application.get('AuthenticationService').getTimezone()
  const date = Temporal.PlainDate.from('2031-05-06').toZonedDateTime(timezone)
  const answer = application
    .get('TavrikUiDialogService')
    .createDialog('DateEditDialog', { date, hasTime: false })
    .open()
  const hour = () => Temporal.Now.zonedDateTimeISO(timezone).hour
  const before = hour()
  const findButton = () => [...document.querySelectorAll('button')].find(each => each.textContent === 'Add a time')
  await expect.poll(findButton).toBeDefined()
  await userEvent.click(findButton() as HTMLElement)
  await userEvent.keyboard('{Enter}')
  const { date: chosen, hasTime } = (await answer) as { date: Temporal.ZonedDateTime; hasTime: boolean }
  expect([hasTime, chosen.toPlainDate().toString()]).toEqual([true, '2031-05-06'])
  expect([before, hour()]).toContain(chosen.hour)
})

test.each([
  ['2031-05-06T00:00[UTC]', '8:30', '2031-05-08T08:30:00'],
  // The time of a day without one is not shown, and decides nothing.
  ['2031-05-06T22:30[UTC]', '10:00', '2031-05-08T10:00:00'],
])('a time can be typed behind the day, as cells show it: %s, %s', async (stored, typed, expected) => {
  const { application } = await openTestPage({})
  const date = Temporal.ZonedDateTime.from(stored)
  const answer = application
    .get('TavrikUiDialogService')
    .createDialog('DateEditDialog', { date, hasTime: false })
    .open()
  await expect.poll(() => document.querySelector('input')).not.toBe(null)
  const input = document.querySelector('input') as HTMLInputElement
  await userEvent.click(input)
  await userEvent.clear(input)
  await userEvent.keyboard(`5/8/2031 ${typed}`)
  await expect.poll(() => document.querySelectorAll('.tavrik-ui-date-time-input input').length).toBe(2)
  expect([document.activeElement, input.value]).toEqual([input, `5/8/2031 ${typed}`])
  await userEvent.keyboard('{Enter}')
  const { date: chosen, hasTime } = (await answer) as { date: Temporal.ZonedDateTime; hasTime: boolean }
  expect([hasTime, chosen.toPlainDateTime().toString()]).toEqual([true, expected])
})

test('whoever has pressed a day saves it with Enter', async () => {
  const { application } = await openTestPage({})
  const date = Temporal.ZonedDateTime.from('2031-05-06T00:00[UTC]')
  const answer = application.get('TavrikUiDialogService').createDialog('DateEditDialog', { date }).open()
  const findDay = (day: string) => document.querySelector<HTMLElement>(`[data-day="${day}"] button`)
  await expect.poll(() => findDay('2031-05-08')).not.toBeNull()
  await userEvent.click(findDay('2031-05-08') as HTMLElement)
  // By arrows, Enter first chooses the day.
  await userEvent.keyboard('{ArrowRight}')
  await expect.poll(() => document.activeElement).toBe(findDay('2031-05-09'))
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => findDay('2031-05-09')?.ariaPressed).toBe('true')
  await userEvent.keyboard('{Enter}')
  const { date: chosen } = (await answer) as { date: Temporal.ZonedDateTime }
  expect(chosen.toPlainDate().toString()).toBe('2031-05-09')
})

test('an end before the start keeps the press elsewhere from what lies there, which would take the dialog away', async () => {
  const { application } = await openTestPage({})
  const outside = document.body.appendChild(document.createElement('button'))
  outside.textContent = 'Next entry'
  Object.assign(outside.style, { position: 'fixed', inset: '0 0 auto auto' })
  let presses = 0
  outside.addEventListener('click', () => presses++)
  const date = Temporal.ZonedDateTime.from('2031-05-06T00:00[UTC]')
  const answer = application
    .get('TavrikUiDialogService')
    .createDialog('DateEditDialog', { date, endDate: date.add({ days: 2 }) })
    .open({ mode: 'dropdown', toggleElement: document.body.appendChild(document.createElement('i')) })
  const fields = () => document.querySelectorAll<HTMLInputElement>('.tavrik-ui-date-time-input input')
  await expect.poll(() => fields().length).toBe(2)
  const typeEnd = async (typed: string) => {
    await userEvent.click(fields()[1] as HTMLElement)
    await userEvent.clear(fields()[1] as HTMLElement)
    await userEvent.keyboard(typed)
  }
  await typeEnd('5/1/2031')
  await userEvent.click(outside)
  await expect.poll(() => document.querySelector('.tavrik-date-edit')?.textContent).toMatch(/end.*start/i)
  expect(presses).toBe(0)
  await typeEnd('5/9/2031')
  await userEvent.click(outside)
  expect(presses).toBe(1)
  const { endDate } = (await answer) as { endDate: Temporal.ZonedDateTime }
  expect(endDate.toPlainDate().toString()).toBe('2031-05-09')
  outside.remove()
})
