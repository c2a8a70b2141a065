import './publishing.css'
import { component, text } from '#client/core'
import { tavrikIsInsideAnIframe } from '#client/shell'
import { Button, Icon, iconOf } from '#client/ui'

/** Below a page that another site shows: what this is, and the way to have it to oneself. */
export const FrameFooter = component('tavrikIframeFooter', (_, scope) => {
  const urls = scope.service('TavrikUrlService')
  const { getCurrentAppName, getCurrentAppIconClassNames } = scope.service('SharedAppLogic')
  return () => {
    if (!tavrikIsInsideAnIframe || urls.state$.getValue().params.iframesource === 'msteams') return null
    const home = urls.getAbsoluteMarketingPath(urls.marketingPageIds.home)
    const name = (
      <>
        <Icon name={iconOf(getCurrentAppIconClassNames()) ?? 'world'} />
        {getCurrentAppName()}
      </>
    )
    return (
      <footer class="tavrik-iframe-footer">
        {home ? (
          <a href={home} target="_blank" rel="noopener">
            {name}
          </a>
        ) : (
          <span>{name}</span>
        )}
        <Button kind="quiet" size="s" icon="external-link" onPress={() => urls.openInNewTab(location.href)}>
          {text('SHARING.OPEN_IN_TAB')}
        </Button>
      </footer>
    )
  }
})
