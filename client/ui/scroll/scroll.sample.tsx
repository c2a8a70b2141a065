/*
 * Shows two ways to scroll: twelve rows in a `ScrollPane` held to 160px by its grid row, and a
 * wide block moved by `dragScrollable`.
 */
import { component, directive } from '#client/core'
import { ListRow } from '../rows/list-row'
import { dragScrollable } from './drag-scrollable'
import { ScrollPane } from './scroll-pane'

export const title = 'Scrolling'

const rows = (count: number) =>
  Array.from({ length: count }, (_, index) => <ListRow key={index} title={`Entry ${index + 1}`} onPress={() => {}} />)

const Board = component('sampleBoard', (_, scope) => {
  // Made outside the returned drawing function, so each drawing hands `ref` the same directive.
  const moves = directive(dragScrollable(scope))
  return () => (
    <div ref={moves} class="ui-scroll" style="height: 120px">
      <div style="width: 2000px; height: 300px; background: repeating-linear-gradient(90deg, var(--tav-surface-sunken) 0 240px, transparent 0 260px)" />
    </div>
  )
})

export const states = {
  'A pane': () => (
    <div style="display: grid; grid-template-rows: 160px">
      <ScrollPane axis="y">{rows(12)}</ScrollPane>
    </div>
  ),
  'Moved by its ground': () => <Board />,
}
