/** The plan of a list: its tree, how long everything lasts, and what waits for what. Opened by its name, `tavrik-gantt-view`. */
import type texts from '#localization/en/viewModi.gantt.json'

declare module '#client/core' {
  interface Texts extends GanttTexts {}
}
type GanttTexts = typeof texts
