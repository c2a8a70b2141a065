import type { ListViewProps } from '#client/lists'
import { DynamicComponent } from '#client/shell'

/** Charts lie in an area above all views, and are reached by name. */
export const GraphView = (props: ListViewProps) => <DynamicComponent component="tavrik-graph-view" attributes={props} />
