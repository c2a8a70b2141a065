/** A list as a table. It is opened by its name, `tavrik-table-view`. */
import type texts from '#localization/en/viewModi.json'

declare module '#client/core' {
  interface Texts extends TableTexts {}
}
type TableTexts = typeof texts
