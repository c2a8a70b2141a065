/** What is done, in all lists. */
import { component, peek, text } from '#client/core'
import { Empty } from '#client/ui'
import { EntryRows } from '../entries/entry-rows'
import { openGroupedEntries } from '../entries/grouped-entries'
import { doneTerm, openPersonalView, type PersonalViewProps } from '../frame/open-view'
import { ViewFrame } from '../frame/view-frame'
import { entryExport } from '../pdf/entry-export'
import { drawNothing } from './nothing-due'

export const DoneView = component<PersonalViewProps>('tavrikUserDoneView', ({ initialView$ }, scope) => {
  const frame = openPersonalView(scope, peek(initialView$))
  const entries = openGroupedEntries(scope, {
    lists$: frame.lists$,
    isReady$: frame.isReady$,
    getFilterTree({ list, listElements }) {
      const isDone = doneTerm({ list, listElements }, true)
      return isDone ? frame.buildFilterTree([isDone], listElements) : null
    },
  })
  const exporting = entryExport(scope, frame, entries)
  return () => (
    <ViewFrame frame={frame} menu={exporting.items}>
      <EntryRows
        entries={entries}
        label={frame.view.name}
        showsList
        drawEmpty={() => drawNothing(frame, <Empty icon="check" title={text('PERSONAL_VIEWS.NOTHING_DONE')} />)}
      />
    </ViewFrame>
  )
})
