import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { component } from '#client/core'
import { openTestPage } from '../../testing'
import { EditUserProfileRows } from './edit-user-profile-rows'
import { ProfileField } from './profile-fields'
import { makeProfileSettingsService } from './profile-settings-service'

async function open() {
  const { application, store, server, show } = await openTestPage()
  const { currentUser$ } = application.get('AuthenticationService')
  const { updateUser, updateProfile } = makeProfileSettingsService({
    TavrikStore: store,
    ToastService: application.get('ToastService'),
  })
  const Rows = component('rows', () => () => {
    const user = currentUser$.getValue()
    return (
      user && (
        <EditUserProfileRows user={user} updateUser={updateUser}>
          <ProfileField
            name="username"
            user={user}
            save={updates => updateProfile(updates, { manualErrorHandling: true })}
          />
        </EditUserProfileRows>
      )
    )
  })
  const page = show(<Rows />)
  const [fullname, username] = [...page.querySelectorAll('input')] as [HTMLInputElement, HTMLInputElement]
  const alerts = () => [...page.querySelectorAll('[role=alert]')].map(({ textContent }) => textContent)
  return { page, store, server, fullname, username, alerts, readUser: () => currentUser$.getValue() }
}

test('a name that the server refuses stays in its field, which says why', async () => {
  const { server, fullname, username, alerts, readUser } = await open()
  server.refuseNext('UPDATE_CURRENT_USER', 'API_LIMIT_EXCEEDED')
  await userEvent.fill(fullname, 'Mara Holm')
  fullname.blur()
  await expect.poll(alerts).toHaveLength(1)
  await expect.poll(() => readUser()?.fullname).toBe('Mara Lindqvist')
  expect(fullname.value).toBe('Mara Holm')

  server.refuseNext('UPDATE_CURRENT_USER_PROFILE', 'RESOURCE_ALREADY_EXISTS')
  await userEvent.fill(username, 'jonas')
  username.blur()
  await expect.poll(() => alerts().join()).toContain('Somebody else has this name')
  await expect.poll(() => readUser()?.username).toBe('mara')
  expect(username.value).toBe('jonas')
  await userEvent.fill(username, 'mará-l')
  expect(alerts().join()).not.toContain('Somebody else')
  username.blur()
  await expect.poll(() => username.value).toBe('mara-l')
})

test('the profile has its fields also where the settings were opened for an organization', async () => {
  const { application } = await openTestPage()
  const { openOrganizationSettingsDialog } = application.get('TavrikOrganizationService')
  void openOrganizationSettingsDialog({ organizationId: 1, initialTab: 'profile' })
  const findValues = () =>
    [...document.querySelectorAll<HTMLInputElement>('.tavrik-ui-dialog input')].map(({ value }) => value)
  await expect.poll(findValues).toContain('Mara Lindqvist')
})
