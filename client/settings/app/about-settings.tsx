import { component, text } from '#client/core'
import { ListRow, ListSection, load } from '#client/ui'

/** Which app and version this is. */
export const AboutSettings = component('tavrikAboutSettings', (_, scope) => {
  const { getCurrentAppName } = scope.service('SharedAppLogic')
  const urls = scope.service('TavrikUrlService')
  const { version } = scope.service('globals')
  const shell = load(scope, async () => {
    const ofDesktop = await scope.service('DesktopShell').getAppVersion?.()
    if (ofDesktop) return { title: text('ABOUT.DESKTOP_APP'), version: ofDesktop }
    const ofPhone = await scope.service('TavrikMobileService').getAppVersion()
    return ofPhone ? { title: text('ABOUT.PHONE_APP'), version: ofPhone } : null
  })
  const pages = [
    [text('ABOUT.PRIVACY_POLICY'), urls.getAbsoluteMarketingPath(urls.marketingPageIds.privacyPolicy)],
    [text('ABOUT.TERMS_OF_SERVICE'), urls.getAbsoluteMarketingPath(urls.marketingPageIds.termsOfService)],
  ] as const
  return () => {
    const state = shell.state$.getValue()
    const native = state.at === 'loaded' && state.value
    return (
      <ListSection header={text('ABOUT.TITLE')}>
        <ListRow title={getCurrentAppName()} right={version} />
        {native && <ListRow title={native.title} right={native.version} />}
        {pages.map(([title, href]) => href && <ListRow key={title} title={title} href={href} />)}
      </ListSection>
    )
  }
})
