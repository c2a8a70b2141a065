import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { openTestPage } from '../../testing'

test('the table is saved by its keys wherever the focus is, and stays open', async () => {
  const { application } = await openTestPage()
  const onSaveShortcut = vi.fn(async () => {})
  const rows = [['Bed', 'Seed']]
  void application
    .get('TavrikUiDialogService')
    .show('TavrikUiTableEditorDialog', { rows, canSave: true, onSaveShortcut } as never)
  await expect.element(page.getByRole('textbox').first()).toHaveFocus()
  await userEvent.tab({ shift: true })
  await expect.element(page.getByRole('button', { name: 'Row 1' })).toHaveFocus()
  await userEvent.keyboard('{Control>}s{/Control}')
  await expect.poll(() => onSaveShortcut.mock.calls).toMatchObject([[{ rows }]])
  await expect.element(page.getByRole('textbox').first()).toBeVisible()
})
