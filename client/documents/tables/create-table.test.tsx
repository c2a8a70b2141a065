import { expect, test } from 'vitest'
import { openTestPage } from '../../testing'
import './document-editor-create-table.dialog'

test('a finger chooses the size of a table by a tap, without having moved there before', async () => {
  const { application } = await openTestPage({})
  const options = { toggleElement: document.body }
  const dialogs = application.get('TavrikUiDialogService')
  const answer = dialogs.createDialog('DocumentEditorCreateTableDialog', {}, options).open()
  const findGrid = () => document.querySelector('.tavrik-create-table__grid')
  await expect.poll(findGrid).not.toBeNull()
  const grid = findGrid() as HTMLElement
  const { x, y } = (grid.children[12] as HTMLElement).getBoundingClientRect()
  const place = { bubbles: true, clientX: x + 5, clientY: y + 5, pointerType: 'touch' }
  for (const type of ['pointerdown', 'pointerup', 'click']) grid.dispatchEvent(new PointerEvent(type, place))
  expect(await answer).toEqual({ rows: 2, columns: 3 })
})
