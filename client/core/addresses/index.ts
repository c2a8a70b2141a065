export { stateLink } from './state-link'
export { allIdOf, type StateTarget } from './targets'
export type { TavrikUrlService } from './url-service'
export { getURLRegExpString, isValidUrl, normalizeUrl, type ParsedUrl, parseUrl, stringifyQuery } from './urls'
