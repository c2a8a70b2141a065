import { expect, onTestFinished, test } from 'vitest'
import { device, peek } from '#client/core'
import { painted } from '../../core/testing'
import { openTestPage } from '../../testing'
import { PhoneHomeScreen } from './phone-home-screen'

test('Back leads from the activities to the first tab, and whoever chose that one needs no second step', async () => {
  device.isPhone = true
  onTestFinished(() => {
    device.isPhone = false
  })
  const { show, application } = await openTestPage()
  const { selectedTab$, setSelectedTabKey } = application.get('MobileHomeScreenService')
  const before = history.state
  show(<PhoneHomeScreen />)

  setSelectedTabKey('activities')
  await painted()
  history.back()
  await expect.poll(() => peek(selectedTab$).key).toBe('home')
  expect(history.state).toEqual(before)

  setSelectedTabKey('activities')
  await painted()
  expect(history.state).not.toEqual(before)
  setSelectedTabKey('home')
  await expect.poll(() => history.state).toEqual(before)
})
