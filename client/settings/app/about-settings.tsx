import { component, text } from '#client/core'
import { ListRow, ListSection, load } from '#client/ui'

/** Which app and version this is. */
export const AboutSettings = component('tavrikAboutSettings', (_, scope) => {
  const { getCurrentAppName } = scope.service('SharedAppLogic')
  const urls = scope.service('TavrikUrlService')
  const { version } = scope.service('globals')
  const shell = load(scope, async () => (await scope.service('DesktopShell').getAppVersion?.()) ?? null)
  const pages = [
    [text('ABOUT.PRIVACY_POLICY'), urls.getAbsoluteMarketingPath(urls.marketingPageIds.privacyPolicy)],
    [text('ABOUT.TERMS_OF_SERVICE'), urls.getAbsoluteMarketingPath(urls.marketingPageIds.termsOfService)],
  ] as const
  return () => {
    const state = shell.state$.getValue()
    const shellVersion = state.at === 'loaded' && state.value
    return (
      <ListSection header={text('ABOUT.TITLE')}>
        <ListRow title={getCurrentAppName()} right={version} />
        {shellVersion && <ListRow title={text('ABOUT.DESKTOP_APP')} right={shellVersion} />}
        {pages.map(([title, href]) => href && <ListRow key={title} title={title} href={href} />)}
      </ListSection>
    )
  }
})
