/** Other programs that show lists, or hear of them. Their pages are opened by addresses. */
import type texts from '#localization/en/integrations.msteams.json'

declare module '#client/core' {
  interface Texts extends TeamsTexts {}
}
type TeamsTexts = typeof texts
