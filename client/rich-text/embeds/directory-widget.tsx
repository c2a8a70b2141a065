import './embeds.css'
import { escape as escapeAttribute } from 'es-toolkit'

/** An app of the integration directory. The directory's script runs in a frame that has no origin, and so no way to this page. */
export function DirectoryWidget({ appName, script }: { appName: string; script: string }) {
  const address = `${script}?services=${encodeURIComponent(appName)}&limit=10&html_id=widget`
  return (
    <iframe
      class="tavrik-embed__frame"
      title={appName}
      // biome-ignore lint/plugin/no-raw-html: a frame without an origin holds it
      srcdoc={`<div id="widget"></div><script src="${escapeAttribute(address)}"></script>`}
      style={{ aspectRatio: '4 / 3' }}
      sandbox="allow-scripts allow-popups allow-popups-to-escape-sandbox"
      loading="lazy"
    />
  )
}
