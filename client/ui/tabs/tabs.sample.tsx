import { ObservableValue } from '#client/core'
import { Tab, Tabs } from './tabs'

export const title = 'Tabs'

const shown$ = ObservableValue('comments')
const view$ = ObservableValue('board')

export const states = {
  Words: () => (
    <Tabs label="About this task" value$={shown$}>
      <Tab of="comments" count={3}>
        Comments
      </Tab>
      <Tab of="activity">Activity</Tab>
      <Tab of="files">Files</Tab>
      <Tab of="history" isDisabled>
        History
      </Tab>
    </Tabs>
  ),
  'With icons': () => (
    <Tabs label="View" value$={view$}>
      <Tab of="table" icon="table">
        Table
      </Tab>
      <Tab of="board" icon="layout-kanban">
        Board
      </Tab>
      <Tab of="calendar" icon="calendar-month">
        Calendar
      </Tab>
    </Tabs>
  ),
}
