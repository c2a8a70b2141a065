import type texts from '#localization/en/viewModi.wiki.json'

declare module '#client/core' {
  interface Texts extends WikiTexts {}
}
type WikiTexts = typeof texts
