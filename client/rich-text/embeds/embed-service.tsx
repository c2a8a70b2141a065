/**
 * `TavrikEmbedRenderService`: links in texts that show what they lead to. A marked link to an entry is its card, one to a list
 * or file its badge, and one to another site what that site offers for embedding, in a frame that can't reach this page.
 */

import { escape as escapeAttribute } from 'es-toolkit'
import type { ComponentChildren } from 'preact'
import { linkTo, mount, type Needs, type Scope } from '#client/core'
import { DirectoryWidget } from './directory-widget'
import { EntryEmbed, FileEmbed, ListEmbed } from './local-embeds'
import { OutsideEmbed } from './outside-embed'

interface LocalProvider {
  name: string
  urlParser(url: string): Record<string, string> | undefined
  /** `link` stands there until the content has come, and stays if it never does. */
  contentCreator(parts: Record<string, string>, link: ComponentChildren): ComponentChildren
}

export interface EmbedRenderService {
  buildTavrikInlineAnchorHTML(given: { url: string; text?: string | null }): string
  /** Names the kind of what the link shows. */
  findEmbedIdentifier(url: string): string | null
  getEmbedContentForUrl(url: string, link?: ComponentChildren): ComponentChildren
  /** Puts the contents into the places of the marked links. What can't be loaded stays the link that it was. */
  renderHtmlContent(given: { element: Element; scope: Scope }): void
  readonly localEmbedProviders: readonly LocalProvider[]
}

declare module '#client/core' {
  interface Services {
    TavrikEmbedRenderService: EmbedRenderService
  }
}

/** The same in every installation, since texts hold it. */
const localPrefix = 'tavrik'

const hostOf = (url: string): string | null =>
  URL.canParse(url) ? new URL(url).hostname.replace(/(^|\.)www\./, '$1') : null

export function makeEmbedRenderService({
  TavrikUrlService: urls,
  globals,
}: Needs<'TavrikUrlService' | 'globals'>): EmbedRenderService {
  const stateOf = (url: string) => (urls.isInAppUrl(url) ? urls.getStateFromUrl({ url }) : null)
  const isStored = (url: string) =>
    new URL(url, urls.getAbsolutePath('/')).origin === new URL(urls.getAbsolutePath('/')).origin

  const localEmbedProviders: LocalProvider[] = [
    {
      name: 'list-entry',
      urlParser(url) {
        const { listShortId, entryAllId } = stateOf(url)?.params ?? {}
        return listShortId && entryAllId ? { listShortId, entryAllId } : undefined
      },
      contentCreator: ({ listShortId = '', entryAllId = '' }, link) => (
        <EntryEmbed listShortId={listShortId} entryAllId={entryAllId} link={link} />
      ),
    },
    {
      name: 'list',
      // The address of an entry begins with that of its list.
      urlParser(url) {
        const { listShortId, entryAllId } = stateOf(url)?.params ?? {}
        return listShortId && !entryAllId ? { listShortId } : undefined
      },
      contentCreator: ({ listShortId = '' }, link) => <ListEmbed listShortId={listShortId} link={link} />,
    },
    {
      name: 'zapier-integrations',
      urlParser(url) {
        const apps = `${globals.integrationDirectoryUrl}/apps/`
        const isOffered = globals.integrationDirectoryUrl !== '' && globals.integrationWidgetUrl !== ''
        const appName = isOffered && url.startsWith(apps) ? /^[^/?#]+/.exec(url.slice(apps.length))?.[0] : undefined
        return appName ? { appName } : undefined
      },
      contentCreator: ({ appName = '' }) => <DirectoryWidget appName={appName} script={globals.integrationWidgetUrl} />,
    },
    {
      name: 'file',
      urlParser(url) {
        const fileAllId =
          URL.canParse(url, urls.getAbsolutePath('/')) && isStored(url)
            ? urls.getResourceIdFromUrl({ url, resource: 'files' })
            : undefined
        return fileAllId ? { fileAllId } : undefined
      },
      contentCreator: ({ fileAllId = '' }, link) => <FileEmbed fileAllId={fileAllId} link={link} />,
    },
  ]
  const findLocal = (url: string) => {
    for (const provider of localEmbedProviders) {
      const parts = provider.urlParser(url)
      if (parts) return { provider, parts }
    }
    return undefined
  }

  function findEmbedIdentifier(url: string): string | null {
    const local = findLocal(url)
    if (local) return `${localPrefix}/${local.provider.name}`
    return urls.isInAppUrl(url) ? null : hostOf(url)
  }

  function getEmbedContentForUrl(
    url: string,
    link: ComponentChildren = <a {...linkTo(url)}>{url}</a>,
  ): ComponentChildren {
    const local = findLocal(url)
    return local ? local.provider.contentCreator(local.parts, link) : <OutsideEmbed url={url} link={link} />
  }

  return {
    localEmbedProviders,
    findEmbedIdentifier,
    getEmbedContentForUrl,
    buildTavrikInlineAnchorHTML({ url, text }) {
      const address = url.trim()
      const identifier = findEmbedIdentifier(address)
      const target = urls.isInAppUrl(address) ? '' : ' target="_blank"'
      const mark = identifier ? ` tavrik-inline="${escapeAttribute(identifier)}"` : ''
      return `<a href="${escapeAttribute(address)}"${target}${mark}>${escapeAttribute(text?.trim() || address)}</a>`
    },
    renderHtmlContent({ element, scope }) {
      // Texts are stored without: the other page would take the place of this one, with all that is open in it.
      for (const anchor of element.querySelectorAll<HTMLAnchorElement>('a[href]:not([tavrik-inline], [target])')) {
        const { target, rel } = linkTo(anchor.href)
        if (target && !urls.isInAppUrl(anchor.href)) Object.assign(anchor, { target, rel })
      }
      for (const anchor of element.querySelectorAll<HTMLAnchorElement>('a[tavrik-inline][href]')) {
        const place = document.createElement('span')
        place.className = 'tavrik-embed'
        place.setAttribute('tavrik-inline-component', anchor.getAttribute('tavrik-inline') ?? '')
        const link = <a {...urls.getAttributesForLink({ url: anchor.href })}>{anchor.textContent}</a>
        anchor.replaceWith(place)
        mount(scope, place, getEmbedContentForUrl(anchor.href, link))
      }
    },
  }
}
