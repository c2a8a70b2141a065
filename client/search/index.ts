/** Finding anything that one has access to, from one field. */
import type texts from '#localization/en/search.json'

declare module '#client/core' {
  interface Texts extends SearchTexts {}
}
type SearchTexts = typeof texts
