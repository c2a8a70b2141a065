/** A list as one column of cards. It is opened by its name, `tavrik-list-view`. */
import type texts from '#localization/en/viewModi.list.json'

declare module '#client/core' {
  interface Texts extends ListTexts {}
}
type ListTexts = typeof texts
