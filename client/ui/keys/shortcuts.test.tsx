import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope } from '#client/core'
import { drawn, pageServices, painted, show } from '../../core/testing'
import { defineDialog } from '../dialog/dialog'
import { withDialogs } from '../dialog/testing'
import { TavrikShortcutLogic } from './shortcut-logic'
import globalShortcuts from './tavrik.shortcut.module'

const press = async (keys: string) => {
  await userEvent.keyboard(keys)
  await painted()
  await drawn()
}

test('a screen hears its own keys, but not those of a text or of a dialog in front; global ones get through to the one help dialog', async () => {
  const application = withDialogs(pageServices())
  application.add([globalShortcuts])
  const dialogs = application.get('TavrikUiDialogService')
  const scope = applicationScope(application)
  const hear = vi.fn()
  const place = show(<textarea />, scope)
  TavrikShortcutLogic(scope, {
    accessId: 'board',
    getScopeName: () => 'kanbanViewScope',
    onShortcut: hear,
  }).requestExclusiveKeyAccess()
  await drawn()

  await press('{ArrowDown}')
  expect(hear.mock.lastCall?.[0]).toMatchObject({ type: 'SELECT', direction: 1, amount: 1, extend: false })
  place.querySelector('textarea')?.focus()
  await press('{ArrowDown}')
  expect(hear).toHaveBeenCalledOnce()
  place.querySelector('textarea')?.blur()

  void dialogs.show(defineDialog('Front', () => () => <p>Front</p>))
  await drawn()
  await press('{ArrowDown}')
  expect(hear).toHaveBeenCalledOnce()
  await press('{Control>}k{/Control}')
  await expect.poll(() => dialogs.openDialogContainers$.getValue().length).toBe(2)
  await press('{Control>}k{/Control}')
  expect(document.querySelectorAll('.tavrik-shortcuts')).toHaveLength(1)
})
