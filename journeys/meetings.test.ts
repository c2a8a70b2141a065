import type { Page } from 'playwright'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createUUID } from '#shared/utils/random'
import { openApp } from './testing'

/** Runs in the page, in place of the video service's script. */
function setUpClient(): void {
  type Listener = (event?: object) => void
  class Client {
    listeners: Record<string, Listener> = {}
    room = document.createElement('section')
    constructor(_domain: string, { parentNode }: { parentNode: Element }) {
      this.room.setAttribute('aria-label', 'Room')
      this.addButton('Hang up', 'videoConferenceLeft')
      this.addButton('Say it to all', 'outgoingMessage', { message: 'Shall we begin in March?', privateMessage: false })
      this.addButton('Say it to one', 'outgoingMessage', { message: 'He is late again', privateMessage: true })
      parentNode.append(this.room)
    }
    addButton(label: string, name: string, event?: object): void {
      const button = document.createElement('button')
      button.textContent = label
      button.onclick = () => this.listeners[name]?.(event)
      this.room.append(button)
    }
    addListener(name: string, listener: Listener): void {
      this.listeners[name] = listener
    }
    dispose(): void {
      this.room.remove()
    }
  }
  Object.assign(globalThis, { JitsiMeetExternalAPI: Client })
}

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click()
const waitForRoom = (page: Page, state: 'visible' | 'detached') =>
  page.getByRole('region', { name: 'Room' }).waitFor({ state })

test('a meeting goes on when its beginner leaves, shows afterwards what was said, and closes for all when somebody ends it', async () => {
  vi.stubEnv('TAVRIK_MEETING_DOMAIN', 'video.example.org')
  vi.stubEnv('TAVRIK_MEETING_SCRIPT', 'https://scripts.example.org/client.js')
  onTestFinished(() => void vi.unstubAllEnvs())
  const app = await openApp()
  const ask = app.signIn()
  const { uuid: userUUID } = await app.signIn(app.signInSample('jonas'))('GET auth/currentuser')
  const { id: workspaceAllId, shortId } = await ask('POST workspaces', { name: 'Launch', resourceType: 'groupChat' })
  await ask('POST workspaces/:workspaceAllId/accesses', { uuid: createUUID(), userUUID }, { workspaceAllId })
  const open = (name: 'mara' | 'jonas') =>
    app.visitAs(name, `/w/${shortId}`, {}, page =>
      page.route('https://scripts.example.org/client.js', route =>
        route.fulfill({ contentType: 'text/javascript', body: `(${setUpClient})()` }),
      ),
    )
  const mara = await open('mara')
  const jonas = await open('jonas')

  await press(mara, 'Start a meeting')
  await waitForRoom(mara, 'visible')
  await press(jonas, 'Join')
  await press(jonas, 'Say it to all')
  await press(jonas, 'Say it to one')
  await press(mara, 'Hang up')
  await press(mara, 'Only leave')
  await press(mara, 'Join')
  await waitForRoom(jonas, 'visible')

  await press(mara, 'Hang up')
  await press(mara, 'End for everybody')
  await waitForRoom(jonas, 'detached')
  // Its beginning stands in the chat, too, with details of its own.
  await expect.poll(() => jonas.getByRole('button', { name: 'Details', exact: true }).count()).toBe(2)
  await press(jonas, 'Details')
  await press(jonas, 'Chat of the meeting')
  await jonas.getByText('Shall we begin in March?').waitFor()
  await jonas.getByText('He is late again').waitFor({ state: 'detached' })
})
