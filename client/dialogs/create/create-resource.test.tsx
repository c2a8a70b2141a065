import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { peek } from '#client/core'
import { typingFor } from '#client/ui'
import { compose, sendToBrowser } from '../../core/pointer/testing'
import { painted } from '../../core/testing'
import { openTestPage } from '../../testing'

test('Enter chooses the first that a search finds or what arrows lead to, and nothing before anybody searches', async () => {
  const { application } = await openTestPage()
  void application.get('TavrikUiDialogService').show('CreateResourceDialog')
  const findTitle = () => document.querySelector('.tavrik-ui-dialog h1, .tavrik-ui-dialog h2')?.textContent
  const findMarked = () =>
    [...document.querySelectorAll('.tavrik-create-resource__option[aria-current]')].map(
      option => option.querySelector('.tavrik-create-resource__title')?.textContent,
    )
  const findSearch = () => document.querySelector<HTMLElement>('.tavrik-create-resource input')
  await expect.poll(findSearch).not.toBeNull()
  await userEvent.click(findSearch() as HTMLElement)
  await userEvent.keyboard('{Enter}')
  expect([findMarked(), findTitle()]).toEqual([[], 'Create'])

  // A folder only mentions files.
  await userEvent.keyboard('file')
  await expect.poll(findMarked).toEqual(['File'])
  await userEvent.keyboard('{Control>}a{/Control}chart{ArrowDown}{ArrowDown}{ArrowUp}')
  await expect.poll(findMarked).toEqual(['Pie chart'])
  await userEvent.keyboard('{Control>}a{/Control}folder')
  await expect.poll(findMarked).toEqual(['Folder'])
  // Newcomers have no word for it, only what they bring.
  await userEvent.keyboard('{Control>}a{/Control}excel')
  await expect.poll(findMarked).toEqual(['Import'])
  await userEvent.keyboard('{Control>}a{/Control}folder')
  await expect.poll(findMarked).toEqual(['Folder'])
  // Whoever knows what comes types its name at once.
  await userEvent.keyboard('{Enter}Plans')
  await expect.poll(findTitle).toBe('New folder')
  const findName = () => document.querySelector<HTMLInputElement>('.tavrik-ui-dialog form input')?.value
  await expect.poll(findName).toBe('Plans')
})

/** Whose server answers only with `answer`. */
async function nameDocument() {
  const { application, server } = await openTestPage()
  const workspacePrototype = { resourceType: 'document', parentWorkspaceId: 1 }
  const made = application.get('TavrikUiDialogService').show('CreateWorkspaceDialog', { workspacePrototype })
  await expect.poll(() => document.activeElement?.closest('.tavrik-ui-dialog form')).toBeTruthy()
  const answer = server.hold()
  return { application, made, answer }
}

test('lines that are typed while a document is being made begin its text, and its name stays as it was sent', async () => {
  const { made, answer } = await nameDocument()
  await userEvent.keyboard('Rules{Enter}Be there at eight.{Enter}Bring')
  answer()
  const { uuid = '', name } = (await made) ?? {}
  expect([name, typingFor(uuid)?.take()]).toEqual(['Rules', 'Be there at eight.\nBring'])
})

test('an input method finishes its word before a document that is there takes it', async () => {
  const { application, made, answer } = await nameDocument()
  await userEvent.keyboard('Rules{Enter}')
  await compose('ち')
  answer()
  const { workspacesById$ } = application.get('WorkspacesAndListsLiveCache')
  await expect.poll(() => Object.values(workspacesById$.getValue()).map(place => place?.name)).toContain('Rules')
  await painted()
  await compose('ちゃ')
  await sendToBrowser('Input.insertText', { text: '茶' })
  const { uuid = '' } = (await made) ?? {}
  expect(typingFor(uuid)?.take()).toBe('茶')
})

test('whoever has no folder yet makes one on the way, and goes on with the name', async () => {
  const { application } = await openTestPage({ workspaces: [], lists: [] })
  const listPrototype = { resourceType: 'project' }
  const made = application
    .get('TavrikUiDialogService')
    .show('CreateListDialog', { listPrototype, showWorkspaces: true })
  const isWriting = () => document.activeElement?.matches('.tavrik-ui-dialog form input')
  const findTitle = () => [...document.querySelectorAll('.tavrik-ui-dialog :is(h1, h2)')].at(-1)?.textContent
  await expect.poll(isWriting).toBe(true)
  await userEvent.keyboard('Move')
  await userEvent.click(document.querySelector('.tavrik-ui-dialog .ui-row') as Element)
  await expect.poll(findTitle).toBe('New folder')
  await expect.poll(isWriting).toBe(true)
  await userEvent.keyboard('Home{Enter}')
  await expect.poll(findTitle).toBe('New project')
  await expect.poll(isWriting).toBe(true)
  await userEvent.keyboard(' to Oslo{Enter}')
  expect((await made)?.name).toBe('Move to Oslo')
})

test('the first list of somebody without a folder brings one, also when it is made at the second attempt', async () => {
  const { application, server } = await openTestPage({ workspaces: [], lists: [] })
  const made = application
    .get('TavrikUiDialogService')
    .show('CreateListDialog', { listPrototype: { resourceType: 'taskList' }, showWorkspaces: true })
  await expect.poll(() => document.activeElement?.matches('.tavrik-ui-dialog form input')).toBe(true)
  server.refuseNext('CREATE_LIST', 'API_LIMIT_EXCEEDED')
  await userEvent.keyboard('Readings{Enter}')
  await expect.poll(() => document.querySelector('.tavrik-ui-dialog .ui-notice')).not.toBeNull()
  await userEvent.keyboard('{Enter}')
  const { name, workspaceId } = (await made) ?? {}
  const folders = Object.values(peek(application.get('WorkspacesAndListsLiveCache').allWorkspacesById$))
  expect([name, folders.map(folder => [folder?.id, folder?.name])]).toEqual(['Readings', [[workspaceId, 'Projects']]])
})
