import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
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
  const paste = (index: number, copied: string) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', copied)
    const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
    fields.elements()[index]?.dispatchEvent(event)
  }
  paste(0, 'Mia Otter <mia@x.org<mailto:mia@x.org>>; "Leo" <leo@x>\n(ida@x.org).')
  await expect.poll(findTyped).toEqual(['mia@x.org', 'leo@x', 'ida@x.org', 'ben@x.org'])
  paste(1, "'leo@x.org' <Leo@x.org>")
  await expect.poll(findTyped).toEqual(['mia@x.org', 'leo@x.org', 'ida@x.org', 'ben@x.org'])

  // As in the line "To" of a mail.
  await fields.nth(3).fill('ben@x.org, eva@x.org;')
  paste(3, 'Kim <kim@x.org>')
  await expect.poll(findTyped).toEqual(['mia@x.org', 'leo@x.org', 'ida@x.org', 'ben@x.org', 'eva@x.org', 'kim@x.org'])
  await fields.nth(5).fill('kim@x.org, tom')
  const isMarked = () => fields.elements().map(field => field.getAttribute('aria-invalid') === 'true')
  expect(isMarked()).not.toContain(true)
  await userEvent.keyboard('{Enter}')
  await expect.poll(isMarked).toEqual([false, false, false, false, false, true])
})
