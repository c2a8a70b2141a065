/** What comes into lists from elsewhere, and how they leave: as files and on paper. Its dialogs are opened by their names. */
import type texts from '#localization/en/exchange.json'
import type textsOfServices from '#localization/en/exchange.services.json'

declare module '#client/core' {
  interface Texts extends ExchangeTexts {}
}
type ExchangeTexts = typeof texts & typeof textsOfServices
