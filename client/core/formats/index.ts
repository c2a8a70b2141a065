export type { FormatService } from './format-service'
export { highlightMentions, replaceUrlsWithLinks, trimFoundUrl } from './markup'
