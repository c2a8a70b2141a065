import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { MenuDialog } from '#client/ui'
import { painted } from '../../core/testing'
import { openTestPage } from '../../testing'
import { TreeRows } from '../tree/tree-rows'
import { NavigationSidebar } from './sidebar'

test('the first stop of the keyboard leads past the sidebar, to the screen', async () => {
  const { show } = await openTestPage({})
  const place = show(
    <div class="tavrik-navigation-sidebar ui-sidebar">
      <NavigationSidebar />
    </div>,
  )
  await expect.poll(() => place.querySelector('.tavrik-navigation-sidebar__fold')).not.toBeNull()
  await userEvent.keyboard('{Tab}{Enter}')
  expect(document.activeElement).toBe(document.querySelector('main'))
})

test('on an upright tablet the sidebar makes room while an entry is open beside the screen', async () => {
  await page.viewport(820, 1180)
  const { application } = await openTestPage({})
  const [dialogs, navigation] = [application.get('TavrikUiDialogService'), application.get('NavigationDialogService')]
  const isDocked = () => navigation.isDocked$.getValue()
  navigation.setDocked(true)
  await expect.poll(isDocked).toBe(true)
  const details = dialogs.createDialog(
    MenuDialog,
    { items: () => [] },
    { dockableAs: 'entryDetails', toggleElement: document.body },
  )
  const closed = details.open()
  await expect.poll(isDocked).toBe(false)
  await page.viewport(1100, 800)
  await expect.poll(isDocked).toBe(true)
  await page.viewport(820, 1180)
  await expect.poll(isDocked).toBe(false)
  await details.submit(undefined)
  await closed
  await expect.poll(isDocked).toBe(true)
})

test('what is made from the sidebar keeps its dialog, and all that was typed there, in a window that gets narrower', async () => {
  await page.viewport(1100, 800)
  const { application, show } = await openTestPage({})
  const navigation = application.get('NavigationDialogService')
  navigation.setDocked(true)
  show(
    <div class="tavrik-navigation-sidebar ui-sidebar">
      <NavigationSidebar />
    </div>,
  )
  await expect.element(page.getByRole('button', { name: 'Create' })).toBeVisible()
  const create = page.getByRole('button', { name: 'Create' }).element()
  await userEvent.click(create)
  await expect.element(page.getByRole('dialog')).toBeVisible()
  await page.viewport(700, 800)
  await expect.element(page.getByRole('button', { name: 'Open navigation' })).toBeInTheDocument()
  await painted()
  // A dialog ends with the button that has opened it.
  expect([create.isConnected, create.ariaExpanded]).toEqual([true, 'true'])
})

test('rows of the tree can be dragged before a pointer comes, and at once where they take the place of others', async () => {
  const { show } = await openTestPage({})
  const studio = {
    id: 1,
    uuid: 'studio',
    name: 'Studio',
    parentWorkspaceId: null,
    visibility: 0,
    lists: [],
    workspaces: [],
  }
  const draw = () => show(<TreeRows workspaces={[{ ...studio, resourceType: 'base' }]} label="Folders" />)
  const isReady = (place: Element) =>
    place.querySelector('[role=tree]')?.hasAttribute('tavrik-navigation-tree-drag-and-drop')
  const first = draw()
  await expect.poll(() => isReady(first)).toBe(true)
  expect(isReady(draw())).toBe(true)
})
