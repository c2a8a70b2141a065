import { unescapeHtml } from './escape'

/** Paragraphs and the items of lists stay lines. */
export const withoutMarkup = (html: string): string =>
  unescapeHtml(
    html
      .replace(/<br\b[^<>]*>|<\/(?:p|div|h\d|pre|tr)>(?:<\/li>)?|<\/li>/gi, '\n')
      .replace(/<li\b[^<>]*>/gi, '• ')
      .replace(/<\/t[dh]>|&nbsp;/gi, ' ')
      .replace(/<[^<>]*>/g, ''),
  ).trim()
