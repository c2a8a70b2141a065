import { expect, test } from 'vitest'
import { setTexts } from '#client/core'
import { openTestPage } from '../../testing'
import { DashboardHome } from './dashboard-home'

test('a new language is seen at once, also in the titles of widgets that nobody has changed', async () => {
  const { show } = await openTestPage()
  const shown = show(<DashboardHome />)
  const titles = () => [...shown.querySelectorAll('.tavrik-widget h2')].map(({ textContent }) => textContent)
  await expect.poll(titles).toContain('Done today')
  setTexts({ 'DASHBOARD_VIEW.MY_DAY': 'Heute erledigt' } as never, 'de')
  await expect.poll(titles).toContain('Heute erledigt')
})
