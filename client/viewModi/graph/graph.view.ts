import { defineListView } from '#client/lists'
import { viewTypes } from '#shared/views/view-types'

/** The former kind of chart: such views stay, and no new ones are made. */
export default defineListView({
  type: viewTypes.GRAPH,
  component: () => import('./graph-view').then(file => file.GraphView),
  showsEntries: false,
})
