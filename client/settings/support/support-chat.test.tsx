import { expect, onTestFinished, test } from 'vitest'
import type { Services } from '#client/core'
import { openTestPage } from '../../testing'
import { feedbackNeeds, makeUserFeedbackService } from './user-feedback-service'

/** The widget, as its script would put it into the page. */
function makeWidget() {
  const heard: string[] = []
  const hear =
    (name: string) =>
    (...values: unknown[]) =>
      void heard.push(`${name} ${JSON.stringify(values).slice(1, -1)}`)
  const widget = Object.fromEntries(
    [
      'toggle',
      'toggleBubbleVisibility',
      'setUser',
      'setCustomAttributes',
      'setConversationCustomAttributes',
      'reset',
    ].map(name => [name, hear(name)]),
  )
  globalThis.chatwootSDK = {
    run() {
      globalThis.$chatwoot = widget as never
      dispatchEvent(new Event('chatwoot:ready'))
    },
  }
  onTestFinished(() => {
    globalThis.chatwootSDK = undefined
    globalThis.$chatwoot = undefined
    localStorage.clear()
  })
  return heard
}

async function openChat() {
  const { application } = await openTestPage()
  const needed = Object.fromEntries(feedbackNeeds.map(name => [name, application.get(name)]))
  const services = { supportChat: { address: '', token: 'inbox' } }
  const globals = { ...application.get('globals'), services } as Services['globals']
  return { chat: makeUserFeedbackService({ ...needed, globals } as never), toasts: application.get('ToastService') }
}

test('the chat knows who asks, comes back after a reload, and shows nobody what another one has written', async () => {
  const heard = makeWidget()
  const { chat } = await openChat()
  await chat.showChat()
  await chat.showChat()
  expect(heard.filter(call => call === 'toggle "open"')).toHaveLength(1)
  expect(heard.find(call => call.startsWith('setUser'))).toMatch(/^setUser "\d+",\{"name":"\w+"/)
  expect(heard).not.toContain('reset ')

  localStorage.setItem('tavrik-support-chat-user', 'somebody else')
  heard.splice(0)
  const next = await openChat()
  next.chat.init()
  await expect.poll(() => heard).toContain('toggle "open"')
  expect(heard[0]).toBe('reset ')
  dispatchEvent(new Event('chatwoot:closed'))
  expect(next.chat.isChatVisible$.getValue()).toBe(false)
})

test('a chat that does not load says so at every attempt, and does not count as open', async () => {
  const { chat, toasts } = await openChat()
  for (let attempt = 0; attempt < 2; attempt++) {
    await expect(chat.showChat()).rejects.toThrow('Chat could not be loaded.')
    expect(toasts.toasts$.getValue().at(-1)).toMatchObject({ type: 'error', showSpinner: false })
    toasts.toasts$.getValue().at(-1)?.dismiss()
  }
  expect(chat.isChatVisible$.getValue()).toBe(false)
})
