import { expect, test } from 'vitest'
import { openTestPage } from '../testing'
import { AccountMenu } from './account-menu'

test('the button of the account is called by all that stands on it, also while there is no connection', async () => {
  const { server, show } = await openTestPage()
  const menu = show(<AccountMenu showsName />)
  const button = menu.querySelector('button') as HTMLElement
  const isCalledByItsText = () => {
    const words = [...button.querySelectorAll('.tavrik-current-user__words > *')].map(({ textContent }) => textContent)
    return [words.length, button.querySelector('.ui-hidden-text')?.textContent?.includes(words.join(' '))]
  }
  expect(isCalledByItsText()).toEqual([1, true])
  server.cut(true)
  await expect.poll(isCalledByItsText).toEqual([2, true])
})
