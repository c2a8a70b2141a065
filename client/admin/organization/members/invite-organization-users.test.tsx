import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import type { Organization } from '#contract/organizations'
import { openTestPage } from '../../../testing'
import './invite-organization-users.dialog'

test('addresses that were copied from a mail get a field each', async () => {
  const { application } = await openTestPage()
  application
    .get('TavrikUiDialogService')
    .show('InviteOrganizationUsersDialog', {
      organization: { id: 1 } as Organization,
      emails: ['ana@x.org, ben@x.org'],
    })
    .catch(() => {})
  const fields = page.getByRole('textbox', { name: 'E-mail' })
  const findTyped = () => fields.elements().map(field => (field as HTMLInputElement).value)
  await expect.poll(findTyped).toEqual(['ana@x.org', 'ben@x.org'])
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', 'Mia Otter <mia@x.org>; "Leo" <leo@x>\nida@x.org')
  const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
  fields.elements()[0]?.dispatchEvent(paste)
  await expect.poll(findTyped).toEqual(['mia@x.org', 'leo@x', 'ida@x.org', 'ben@x.org'])
})
