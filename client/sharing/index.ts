/** Who has access to a list or workspace: its members, its links, and what strangers see of it. */
import type texts from '#localization/en/sharing.json'

export { guessName } from './adding/guess-name'

declare module '#client/core' {
  interface Texts extends SharingTexts {}
}
type SharingTexts = typeof texts
