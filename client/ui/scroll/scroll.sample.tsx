import { component, directive, ObservableValue } from '#client/core'
import { ListRow } from '../rows/list-row'
import { CustomScrollbar } from './custom-scrollbar'
import { customScrolling } from './custom-scrolling'
import { dragScrollable } from './drag-scrollable'
import { ScrollPane } from './scroll-pane'

export const title = 'Scrolling'

const rows = (count: number) =>
  Array.from({ length: count }, (_, index) => <ListRow key={index} title={`Entry ${index + 1}`} onPress={() => {}} />)

const LongList = component('sampleLongList', (_, scope) => {
  const [height, all] = [200, 44_000]
  const limit = (offset: number) => Math.min(Math.max(offset, 0), all - height)
  const [scrollTop$, scrollLeft$] = [ObservableValue.withOptions(0, { normalize: limit }), ObservableValue(0)]
  const scrolls = directive(customScrolling(scope, { scrollTop$, scrollLeft$ }))
  return () => (
    <div ref={scrolls} style={`position: relative; height: ${height}px; overflow: hidden`}>
      Entry {Math.floor(scrollTop$.getValue() / 44) + 1} of 1,000
      <CustomScrollbar
        axis="y"
        offset$={scrollTop$}
        viewportSize$={ObservableValue(height)}
        canvasSize$={ObservableValue(all)}
      />
    </div>
  )
})

const Board = component('sampleBoard', (_, scope) => {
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
  'Content that a model moves': () => <LongList />,
  'Moved by its ground': () => <Board />,
}
