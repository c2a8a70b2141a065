export type { FormatService } from './format-service'
export { highlightMentions, highlightMultiple, replaceUrlsWithLinks, shortenHtml } from './markup'
