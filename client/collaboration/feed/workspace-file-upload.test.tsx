import { expect, test } from 'vitest'
import { text } from '#client/core'
import { openTestPage } from '../../testing'

test('a picture for a document that can’t be sent does not wait: nobody would put it in later', async () => {
  const { application, server, store } = await openTestPage()
  const [workspace] = await application.get('WorkspacesAndListsLiveCache').getWorkspacesWithLists()
  server.cut(true)
  void application
    .get('TavrikUiDialogService')
    .show('WorkspaceFileUploadDialog', { workspace: workspace as never })
    .catch(() => {})
  const input = () => document.querySelector<HTMLInputElement>('tavrik-ui-dialog input[type=file]')
  await expect.poll(input).not.toBeNull()
  const chosen = new DataTransfer()
  chosen.items.add(new File(['x'], 'pass.png', { type: 'image/png' }))
  Object.assign(input() as HTMLInputElement, { files: chosen.files })
  input()?.dispatchEvent(new Event('change', { bubbles: true }))
  const title = text('FILES.UPLOAD.UNKNOWN_UPLOAD_ERROR', { name: 'pass.png' })
  await expect
    .poll(() =>
      application
        .get('ToastService')
        .toasts$.getValue()
        .map(toast => toast.title),
    )
    .toContain(title)
  expect(store.getQueue()).toEqual([])
  expect(document.querySelector('[role=alertdialog]')).toBeNull()
})
