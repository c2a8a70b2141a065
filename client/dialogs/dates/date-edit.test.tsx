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
