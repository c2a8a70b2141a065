/** A chat of Chatwoot in the page. Its script puts these objects there. */
import { loadScript, timeout } from '#client/core'

export interface ChatWidget {
  toggle(state: 'open' | 'close'): void
  toggleBubbleVisibility(state: 'show' | 'hide'): void
  setUser(identifier: string, user: { name?: string; email?: string }): void
  setCustomAttributes(attributes: Record<string, string>): void
  setConversationCustomAttributes(attributes: Record<string, string>): void
  /** Forgets whom it has spoken with in this browser. */
  reset(): void
}

declare global {
  var chatwootSettings: object | undefined
  var chatwootSDK: { run(options: { websiteToken: string; baseUrl: string }): void } | undefined
  var $chatwoot: ChatWidget | undefined
}

const loadingError = 'Chat could not be loaded.'
/** In milliseconds. */
const maxWaitMs = 120_000

const isToldBy = (type: string): Promise<void> =>
  new Promise(resolve => addEventListener(type, () => resolve(), { once: true }))

export async function openChatWidget(
  { address, token }: { address: string; token: string },
  locale: string,
): Promise<ChatWidget> {
  globalThis.chatwootSettings = { hideMessageBubble: true, locale }
  const isReady = isToldBy('chatwoot:ready')
  await loadScript(`${address}/packs/js/sdk.js`).catch(() => {})
  if (!globalThis.chatwootSDK) throw new Error(loadingError)
  globalThis.chatwootSDK.run({ websiteToken: token, baseUrl: address })
  await timeout(isReady, maxWaitMs)
  if (!globalThis.$chatwoot) throw new Error(loadingError)
  return globalThis.$chatwoot
}
