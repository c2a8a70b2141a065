import { unescapeHtml } from './escape'

/** Of a text whose type is not at hand: what the editor writes begins and ends with a block. */
export const isMarkup = (text: string): boolean =>
  /^<(?:p|h\d|[uo]l|div|blockquote|pre|table|hr|figure)\b/.test(text) && text.endsWith('>')

/** Paragraphs and the items of lists stay lines. */
export const withoutMarkup = (html: string): string =>
  unescapeHtml(
    html
      .replace(/<br\b[^<>]*>|<\/(?:p|div|h\d|pre|tr)>(?:<\/li>)?|<\/li>/gi, '\n')
      .replace(/<li\b[^<>]*>/gi, '• ')
      .replace(/<\/t[dh]>|&nbsp;/gi, ' ')
      .replace(/<[^<>]*>/g, ''),
  ).trim()
