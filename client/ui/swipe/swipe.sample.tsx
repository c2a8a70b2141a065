import { component, ObservableValue } from '#client/core'
import { ListRow } from '../rows/list-row'
import { ListSection } from '../rows/list-section'
import { SwipeAction, SwipeMenu } from './swipe-menu'

export const title = 'Swiping'

const Row = component<{ title: string }>('sampleSwipedRow', ({ title$ }) => {
  const state$ = ObservableValue('Open')
  const action = (word: string, state: string, look: Pick<Parameters<typeof SwipeAction>[0], 'icon' | 'kind'>) => (
    <SwipeAction {...look} onPress={() => state$.setValue(state)}>
      {word}
    </SwipeAction>
  )
  return () => (
    <SwipeMenu
      isEnabled
      left={action('Complete', 'Done', { icon: 'check', kind: 'action' })}
      right={[
        action('Tomorrow', 'Due tomorrow', { icon: 'calendar' }),
        action('Remove', 'Removed', { icon: 'trash', kind: 'destructive' }),
      ]}
    >
      <ListRow title={title$.getValue()} right={state$.getValue()} />
    </SwipeMenu>
  )
})

export const states = {
  'With a finger, to either side': () => (
    <ListSection>
      <Row title="Book the room" />
      <Row title="Print the signs" />
    </ListSection>
  ),
}
