/**
 * What shows in place of a link. A provider's own markup never goes on: only its addresses and sizes, in markup of
 * ours.
 */
import { escape as escapeHtml } from 'es-toolkit'
import { findAddress, findTags } from './page-head'

const sandbox = 'allow-scripts allow-same-origin allow-popups allow-presentation'
const asSize = (given: unknown, usual: number) =>
  Number(given) >= 1 ? Math.min(Math.round(Number(given)), 1200) : usual

/** `described`: the answer of an oEmbed provider, where there is one. */
export function writeSnippet(
  url: string,
  pageTitle: string | undefined,
  described: Record<string, unknown> = {},
): string {
  const title = escapeHtml((typeof described.title === 'string' && described.title.slice(0, 300)) || pageTitle || url)
  const picture = described.type === 'photo' && findAddress(described.url, url)
  if (picture) return `<img src="${escapeHtml(picture)}" alt="${title}">`
  const frame = findAddress(findTags(typeof described.html === 'string' ? described.html : '', 'iframe')[0]?.src, url)
  if (!frame?.startsWith('https:')) return `<a href="${escapeHtml(url)}" target="_blank" rel="noopener">${title}</a>`
  const size = `width="${asSize(described.width, 560)}" height="${asSize(described.height, 315)}"`
  return `<iframe src="${escapeHtml(frame)}" title="${title}" ${size} sandbox="${sandbox}" loading="lazy" allowfullscreen></iframe>`
}
