/**
 * `UserFeedbackService`: the chat with whoever supports the users of this server. It loads at its first use, and is open
 * again after a reload. Apps can't show it, so there is a page with help besides.
 */
import { getLanguage, type Needs, type Observable, ObservableValue, peek, Scope, text } from '#client/core'
import { tavrikIsInsideDesktopShell } from '#client/shell'
import { type ChatWidget, openChatWidget } from './chat-widget'

export interface UserFeedbackService {
  isChatSupported(): boolean
  isChatVisible$: Observable<boolean>
  /** False where no page is set. */
  hasSupportPage(): boolean
  openSupportPage(): void
  showChat(): Promise<void>
  hideChat(): Promise<void>
  toggleChat(): Promise<void>
  /** Brings back the chat that was open before the page was loaded anew. */
  init(): void
}

declare module '#client/core' {
  interface Services {
    UserFeedbackService: UserFeedbackService
  }
}

const visibleKey = 'tavrik-support-chat-is-visible'
const partnerKey = 'tavrik-support-chat-user'

export const feedbackNeeds = [
  'AuthenticationService',
  'LocalStorageService',
  'TavrikLanguageService',
  'TavrikUrlService',
  'ToastService',
  'globals',
] as const

export function makeUserFeedbackService(needed: Needs<(typeof feedbackNeeds)[number]>): UserFeedbackService {
  const { AuthenticationService, LocalStorageService, TavrikLanguageService, TavrikUrlService, ToastService } = needed
  const { services, version, isMobileApp } = needed.globals
  const scope = new Scope('UserFeedbackService')
  const isVisible$ = scope.PersistedObservableValue({ key: visibleKey, value: false })
  const isSupported = Boolean(services.supportChat) && !isMobileApp && !tavrikIsInsideDesktopShell
  let starting: Promise<ChatWidget> | undefined

  async function start(): Promise<ChatWidget> {
    if (!services.supportChat) throw new Error('Chat is not supported')
    const [widget, user] = await Promise.all([
      openChatWidget(services.supportChat, getLanguage()),
      AuthenticationService.requestCurrentUser(),
    ])
    // It remembers in the browser with whom it spoke, and would show one user's messages to the next.
    const partner = String(user?.id ?? '')
    if ((LocalStorageService.getItem(partnerKey) ?? partner) !== partner) widget.reset()
    LocalStorageService.setItem(partnerKey, partner)
    if (user) {
      const email = user.emails?.find(({ isPrimary }) => isPrimary)?.email
      widget.setUser(partner, { name: user.fullname.split(' ')[0], ...(email && { email }) })
    }
    widget.setCustomAttributes({ version })
    addEventListener('chatwoot:opened', () => widget.setConversationCustomAttributes({ topic: 'Support' }), {
      once: true,
    })
    // People close it by its own button, too.
    addEventListener('chatwoot:closed', () => hide(widget))
    return widget
  }
  function hide(widget: ChatWidget): void {
    isVisible$.setValue(false)
    widget.toggleBubbleVisibility('hide')
  }

  /** Once a page. One that has failed stays so until the page is loaded anew, and says that at each attempt. */
  async function getWidget(): Promise<ChatWidget> {
    if (!isSupported) throw new Error('Chat is not supported')
    const toast = ToastService.create({
      title: text('LOADING_CHAT'),
      showSpinner: true,
      uniqueKey: 'tavrik-support-chat',
    })
    try {
      starting ??= start()
      const widget = await starting
      toast.dismiss()
      return widget
    } catch (error) {
      const title = text('LOADING_CHAT_FAILED')
      const message = text('LOADING_CHAT_FAILED_INFO')
      toast.update({ type: 'error', showSpinner: false, showOkayButton: true, showReloadButton: true, title, message })
      throw error
    }
  }

  async function open(): Promise<void> {
    const widget = await getWidget()
    widget.toggleBubbleVisibility('show')
    widget.toggle('open')
    isVisible$.setValue(true)
  }
  /** Another window may have it open. */
  const isOpenHere = () => peek(isVisible$) && starting !== undefined
  const showChat = async () => (isOpenHere() ? undefined : open())
  async function hideChat(): Promise<void> {
    if (!isOpenHere()) return isVisible$.setValue(false)
    const widget = await getWidget()
    widget.toggle('close')
    hide(widget)
  }

  return {
    isChatSupported: () => isSupported,
    isChatVisible$: isVisible$.readOnly(),
    hasSupportPage: () => Boolean(services.supportPage),
    openSupportPage: () => TavrikUrlService.openInNewTab(services.supportPage),
    showChat,
    hideChat,
    toggleChat: () => (isOpenHere() ? hideChat() : showChat()),
    init() {
      if (!isSupported || !peek(isVisible$)) return
      ObservableValue.when(TavrikLanguageService.isReady$, () => void open().catch(console.warn))
    },
  }
}
