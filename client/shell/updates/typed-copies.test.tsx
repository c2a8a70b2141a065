import { openDB } from 'idb'
import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue, peek, Scope } from '#client/core'
import { pageServices } from '../../core/testing'
import toasts from '../../ui/toast/tavrik.ui.module'
import { deleteTypedCopies, keepTypedCopies } from './typed-copies'
import { noteTyping } from './unsaved-text'
import { keyOfUnsentMessage } from './unsent-messages'

async function openWindow(uuid: string, id?: number) {
  const application = pageServices()
  application.add([toasts])
  const ToastService = application.get('ToastService')
  const PageScope = new Scope('window')
  onTestFinished(() => PageScope.end())
  const currentUser$ = ObservableValue({ uuid, id })
  const isAuthenticated$ = ObservableValue(true)
  const Areas = { addAfterHome() {} }
  await keepTypedCopies({
    AuthenticationService: { currentUser$, isAuthenticated$ },
    TavrikGlobalEventService: application.get('TavrikGlobalEventService'),
    ToastService,
    Areas,
    PageScope,
  } as never)
  return {
    offered: () => peek(ToastService.toasts$).map(({ message }) => message),
    read: () => peek(ToastService.toasts$)[0]?.dismiss(),
    async signOut() {
      isAuthenticated$.setValue(false)
      await deleteTypedCopies(uuid)
    },
    /** No event tells of it. */
    crash: () => PageScope.end(),
  }
}
async function readDevice(): Promise<string> {
  const database = await openDB('tavrik-typing')
  const copies = await database.getAll('windows')
  database.close()
  return JSON.stringify(copies)
}

test('what stood unsaved in a window that crashed is offered to its author, until it was read', async () => {
  const form = document.createElement('div')
  form.className = 'tavrik-ui-dialog-window'
  form.innerHTML = '<input type="password"><textarea></textarea>'
  form.addEventListener('input', noteTyping)
  document.body.append(form)
  onTestFinished(() => form.remove())
  const type = async (words: string) => {
    for (const field of form.children) await userEvent.type(field, field.matches('input') ? 'green7kettle' : words)
    await expect.poll(readDevice).toContain(words)
  }

  const first = await openWindow('mara')
  await type('Thanks')
  for (const field of form.children) (field as HTMLInputElement).value = ''
  // Sent: nothing of it is offered.
  await expect.poll(readDevice).toBe('[]')
  await type('Order the ropes')
  expect(await readDevice()).not.toContain('green7kettle')
  const beside = await openWindow('mara')
  first.crash()
  form.remove()
  const jonas = await openWindow('jonas')
  const next = await openWindow('mara')
  await expect.poll(next.offered).toEqual(['Order the ropes'])
  expect([...beside.offered(), ...jonas.offered()]).toEqual([])
  next.read()
  await expect.poll(readDevice).toBe('[]')

  document.body.append(form)
  await type(' and the buoys')
  await jonas.signOut()
  expect(await readDevice()).toContain('buoys')
  await beside.signOut()
  await next.signOut()
  expect(await readDevice()).toBe('[]')
})

test('messages that are not sent are offered once their tab was closed, whatever stood on the screen', async () => {
  const field = document.createElement('textarea')
  field.addEventListener('input', noteTyping)
  document.body.append(field)
  const drafts = { [keyOfUnsentMessage(7, 'ropes')]: 'Thanks, Lena ', [keyOfUnsentMessage(8, 'ropes')]: 'See you' }
  const closeTab = () => {
    for (const key of Object.keys(drafts)) sessionStorage.removeItem(key)
  }
  onTestFinished(closeTab)
  const reloaded = await openWindow('mara', 7)
  for (const [key, message] of Object.entries(drafts)) sessionStorage.setItem(key, message)
  await userEvent.type(field, 'Discarded')
  const leave = ({ crash }: typeof reloaded) => {
    dispatchEvent(new PageTransitionEvent('pagehide'))
    crash()
  }
  leave(reloaded)
  field.remove()
  const closed = await openWindow('mara', 7)
  await expect.poll(readDevice).toBe('[]')
  expect(closed.offered()).toEqual([])
  leave(closed)
  closeTab()
  const next = await openWindow('mara', 7)
  await expect.poll(next.offered).toEqual(['Thanks, Lena'])
  next.read()
  await expect.poll(readDevice).toBe('[]')
})
