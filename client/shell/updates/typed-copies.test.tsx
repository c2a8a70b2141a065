import { openDB } from 'idb'
import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue, peek, Scope } from '#client/core'
import { pageServices } from '../../core/testing'
import toasts from '../../ui/toast/tavrik.ui.module'
import { deleteTypedCopies, keepTypedCopies } from './typed-copies'
import { noteTyping } from './unsaved-text'

async function openWindow(uuid: string) {
  const application = pageServices()
  application.add([toasts])
  const ToastService = application.get('ToastService')
  const PageScope = new Scope('window')
  onTestFinished(() => PageScope.end())
  const currentUser$ = ObservableValue({ uuid })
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
  form.className = 'ui-composer'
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

test('a message that stands in this tab again after a reload is not offered', async () => {
  const composer = document.createElement('div')
  composer.className = 'ui-composer'
  composer.innerHTML = '<textarea></textarea>'
  composer.addEventListener('input', noteTyping)
  document.body.append(composer)
  const first = await openWindow('mara')
  await userEvent.type(composer.firstElementChild as Element, 'Thanks, Lena')
  await expect.poll(readDevice).toContain('Thanks, Lena')
  first.crash()
  composer.remove()
  sessionStorage.setItem('draft', 'Thanks, Lena ')
  onTestFinished(() => sessionStorage.removeItem('draft'))
  const next = await openWindow('mara')
  await expect.poll(readDevice).toBe('[]')
  expect(next.offered()).toEqual([])
})

test('a message is offered after its tab was closed, since no browser asks about it', async () => {
  const place = document.createElement('div')
  const draftThatIsBack = '<p contenteditable role="textbox">See you&nbsp; there</p>'
  place.innerHTML = `<div class="ui-composer"><textarea></textarea>${draftThatIsBack}</div><textarea></textarea>`
  place.addEventListener('input', noteTyping)
  document.body.append(place)
  const [message, answered] = place.querySelectorAll('textarea')
  const closed = await openWindow('mara')
  await userEvent.type(message as Element, 'Thanks, Lena')
  await userEvent.type(answered as Element, 'Discarded')
  dispatchEvent(new PageTransitionEvent('pagehide'))
  closed.crash()
  place.remove()
  const next = await openWindow('mara')
  await expect.poll(next.offered).toEqual(['Thanks, Lena\n\nSee you  there'])
  next.read()
  await expect.poll(readDevice).toBe('[]')
})
