import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { openTestPage } from '../../testing'
import { NavigationSidebar } from './sidebar'

test('the first stop of the keyboard leads past the sidebar, to the screen', async () => {
  const { show } = await openTestPage({})
  const place = show(
    <div class="tavrik-navigation-sidebar ui-sidebar">
      <NavigationSidebar />
    </div>,
  )
  await expect.poll(() => place.querySelector('.tavrik-navigation-sidebar__fold')).not.toBeNull()
  await userEvent.keyboard('{Tab}{Enter}')
  expect(document.activeElement).toBe(document.querySelector('main'))
})
