export type { FormatService } from './format-service'
export { highlightMentions, highlightMultiple, replaceUrlsWithLinks, shortenHtml, trimFoundUrl } from './markup'
