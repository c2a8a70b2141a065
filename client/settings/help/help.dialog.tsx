import { ignoreCancel, tavrikIsOnMobile, text } from '#client/core'
import { tavrikIsInsideAnIframe } from '#client/shell'
import {
  DialogContent,
  DialogHeader,
  defineDialog,
  type IconName,
  ListRow,
  ListSection,
  List as Rows,
} from '#client/ui'

/** Every way to help that there is: links to a site only where one is set. */
export const HelpDialog = defineDialog('HelpDialog', { isForm: false, size: 'small' }, (_, scope, $dialog) => {
  const urls = scope.service('TavrikUrlService')
  const appConfig = scope.service('appConfig')
  const { marketingPageIds, getAbsoluteMarketingPath } = urls
  const pages: readonly [IconName, string, string | undefined][] = [
    ['book', text('HELP.DOCUMENTATION'), appConfig.get('documentationURL') || undefined],
    ['school', text('HELP.TUTORIALS'), getAbsoluteMarketingPath(marketingPageIds.tutorials)],
    ['plug', text('HELP.INTEGRATIONS'), getAbsoluteMarketingPath(marketingPageIds.integrations)],
    ['apps', text('HELP.APPS'), getAbsoluteMarketingPath(marketingPageIds.apps)],
  ]
  const shortcuts = appConfig.getInContext('ShortcutsDialog')
  const restart = appConfig.getInContext('restartOnboardingFlow')
  const isStaff = scope.service('AuthenticationService').currentUser?.isSuperAdmin === true
  const support = scope.service('UserFeedbackService')
  const chatWithSupport = () => {
    void $dialog.cancel()
    // The toast says what went wrong.
    void support.showChat().catch(() => {})
  }
  const openScreen = (name: string) => {
    void $dialog.cancel()
    void urls.goToState({ name })
  }
  /** The page around a frame shows one thing of the workspace, and goes on doing so. */
  const openTemplates = () =>
    tavrikIsInsideAnIframe ? urls.openInNewTab(urls.getAbsolutePathOfState('templates')) : openScreen('templates')
  /** People read it beside their work, where there is room for that. */
  const openApiDocumentation = () =>
    tavrikIsOnMobile
      ? openScreen('apiDocumentation')
      : urls.openInNewTab(urls.getAbsolutePathOfState('apiDocumentation'))
  return () => (
    <>
      <DialogHeader title={text('HELP.TITLE')} />
      <DialogContent>
        <Rows>
          <ListSection>
            {shortcuts && (
              <ListRow
                icon="keyboard"
                title={text('HELP.SHORTCUTS')}
                opens="page"
                onPress={() => void shortcuts().then(dialog => dialog.open().catch(ignoreCancel))}
              />
            )}
            {urls.hasState('templates') && (
              <ListRow icon="template" title={text('HELP.TEMPLATES')} onPress={openTemplates} />
            )}
            {urls.hasState('apiDocumentation') && (
              <ListRow icon="code" title={text('HELP.API')} onPress={openApiDocumentation} />
            )}
            {isStaff && (
              <ListRow icon="shield-lock" title={text('HELP.STAFF')} onPress={() => openScreen('admin.summary')} />
            )}
            {restart && (
              <ListRow
                icon="route"
                title={text('HELP.RESTART_ONBOARDING')}
                onPress={() => void $dialog.finish(null).then(restart)}
              />
            )}
          </ListSection>
          {(pages.some(([, , href]) => href) || support.isChatSupported() || support.hasSupportPage()) && (
            <ListSection>
              {support.isChatSupported() && (
                <ListRow icon="message-circle" title={text('HELP.SUPPORT_CHAT')} onPress={chatWithSupport} />
              )}
              {support.hasSupportPage() && (
                <ListRow icon="lifebuoy" title={text('HELP.SUPPORT_PAGE')} onPress={support.openSupportPage} />
              )}
              {pages.map(
                ([icon, title, href]) => href && <ListRow key={title} icon={icon} title={title} href={href} />,
              )}
            </ListSection>
          )}
        </Rows>
      </DialogContent>
    </>
  )
})

declare module '#client/ui' {
  interface Dialogs {
    HelpDialog: typeof HelpDialog
  }
}
