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
  await expect.element(page.getByRole('button', { name: 'Row 1', exact: true })).toHaveFocus()
  await userEvent.keyboard('{Control>}s{/Control}')
  await expect.poll(() => onSaveShortcut.mock.calls).toMatchObject([[{ rows }]])
  await expect.element(page.getByRole('textbox').first()).toBeVisible()
})

test('rows are dragged to another place, also by keys, and the first one is the header', async () => {
  const { application } = await openTestPage()
  const table = { rows: [['Bed'], ['Seed'], ['Rake']], headerRow: true }
  const edited = application.get('TavrikUiDialogService').show('TavrikUiTableEditorDialog', table as never)
  const cells = () => page.getByRole('textbox').elements() as HTMLTextAreaElement[]
  await expect.element(page.getByRole('textbox').first()).toHaveFocus()
  const handle = page.getByRole('button', { name: 'Move Row 3' })
  await userEvent.dragAndDrop(handle, page.getByRole('textbox').first(), { targetPosition: { x: 20, y: 2 } })
  await expect.poll(() => cells().map(({ value }) => value)).toEqual(['Rake', 'Bed', 'Seed'])
  const last = handle.element() as HTMLElement
  last.focus()
  await userEvent.keyboard(' {ArrowUp}{Enter}')
  await expect.poll(() => cells().map(({ value }) => value)).toEqual(['Rake', 'Seed', 'Bed'])
  await page.getByRole('button', { name: 'Save' }).click()
  expect(await edited).toMatchObject({ rows: [['Rake'], ['Seed'], ['Bed']], headerRow: true })
})
