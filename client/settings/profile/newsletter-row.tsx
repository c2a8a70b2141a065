import { component, ObservableValue, peek, text } from '#client/core'
import { ListSection, Loaded, load, SwitchRow } from '#client/ui'

/** Whether the person gets the newsletter. There is one only where the product has a site of its own. */
export const NewsletterRow = component('tavrikNewsletterRow', (_, scope) => {
  const { marketingUrl } = scope.service('globals')
  if (!marketingUrl || !scope.service('appConfig').get('supportsNewsletter')) return () => null
  const store = scope.service('TavrikStore')
  const toasts = scope.service('ToastService')
  const status = load(scope, () => store.currentUser().loadNewsletterStatus())
  const isChanging$ = ObservableValue(false)
  async function change(isSubscribed: boolean): Promise<void> {
    if (peek(isChanging$)) return
    isChanging$.setValue(true)
    try {
      status.setValue(await store.updateNewsletterStatusForMe({ isSubscribed }))
      toasts.success(text(isSubscribed ? 'PROFILE.SETTINGS.NEWSLETTER.ON' : 'PROFILE.SETTINGS.NEWSLETTER.OFF'))
    } catch {
      toasts.create({ type: 'error', title: text('PROFILE.SETTINGS.NEWSLETTER.ERROR'), showOkayButton: true })
    }
    isChanging$.setValue(false)
  }
  return () => (
    <Loaded of={status}>
      {isSubscribed => (
        <ListSection>
          <SwitchRow
            title={text('PROFILE.SETTINGS.NEWSLETTER.TITLE')}
            value={isSubscribed}
            onChange={value => void change(value)}
          />
        </ListSection>
      )}
    </Loaded>
  )
})
