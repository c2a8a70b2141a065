import type { ListViewProps } from '#client/lists'
import { DynamicComponent } from '#client/shell'

/** Widgets lie in an area above all views, and are reached by name. */
export const WidgetsView = (props: ListViewProps) => (
  <DynamicComponent component="tavrik-widgets-view" attributes={props} />
)
