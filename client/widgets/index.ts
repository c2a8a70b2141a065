/** Dashboards: widgets over one list or many, and the screens that show them. All are reached by their names. */
import type texts from '#localization/en/widgets.json'

declare module '#client/core' {
  interface Texts extends WidgetTexts {}
}
type WidgetTexts = typeof texts
