import { afterContent, module } from '#client/core'
import { viewTypes } from '#shared/views/view-types'
import { findListView } from './found-views'

/** Most lists open as a table. Its files are read before somebody presses one: they took a third of the wait. */
export default module('tavrik.listViews').run(['PageScope'], ({ PageScope }) => {
  const fetchTable = () =>
    void findListView(viewTypes.TABLE)
      .component()
      .catch(() => {})
  afterContent(PageScope, () => (globalThis.requestIdleCallback ?? setTimeout)(fetchTable))
})
