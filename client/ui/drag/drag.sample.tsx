/*
 * Shows dragging in three small samples that keep their state in memory. Rows are sorted by a
 * handle, cards move between the columns of one set, and a person is dropped onto a row. In each
 * of them the drop sets an observable, and the component draws the result from it.
 */
import { component, directive, load, ObservableValue } from '#client/core'
import { Loaded } from '../load/loaded'
import { Avatar } from '../marks/people'
import { ListRow } from '../rows/list-row'
import { ListSection } from '../rows/list-section'
import { dragSet } from './drag-set'
import { DragHandle, Sortable } from './sortable'
import { userDnd, userDndTarget } from './user-dnd'
import { userDndSource } from './user-dnd-source'

export const title = 'Dragging'

const Rows = component('sampleRows', () => {
  const fields$ = ObservableValue<readonly string[]>(['Title', 'Stage', 'Due date', 'Assigned to'])
  return () => (
    <ListSection header="Fields">
      <Sortable items={fields$.getValue()} axis="y" onDrop={({ target }) => fields$.setValue(target)}>
        {name => <ListRow title={name} left={<DragHandle name={name} />} />}
      </Sortable>
    </ListSection>
  )
})

const Card = ({ name }: { name: string }) => (
  <button type="button" class="ui-card" style="padding: 0; text-align: start">
    <span class="ui-card__body ui-card__title">{name}</span>
  </button>
)

const Board = component('sampleBoard', (_, scope) => {
  const columns$ = ObservableValue<Record<string, readonly string[]>>({
    'To do': ['Write the brief', 'Book the room'],
    Doing: ['Print the signs'],
    Done: [],
  })
  // All columns join this one set, which lets a card go from one to another. The cards have no
  // handle, so `isWhole` lets a press anywhere on them begin a drag. A string is its own key, so
  // no two cards on the board may have the same text.
  const set = dragSet<string, string>(scope, {
    isWhole: true,
    // `from` and `to` are the names given to the columns as `of`. When both are the same column,
    // `target` wins because it is written last.
    onDrop: ({ from, source, to, target }) =>
      columns$.setValue({ ...columns$.getValue(), [from]: source, [to]: target }),
  })
  return () => (
    <div class="ui-board" style="height: 200px">
      {Object.entries(columns$.getValue()).map(([name, cards]) => (
        <div key={name} class="ui-board__column" style="width: 150px">
          <div class="ui-board__header ui-board__title">{name}</div>
          <Sortable set={set} of={name} label={name} items={cards} class="ui-board__cards">
            {card => <Card name={card} />}
          </Sortable>
        </div>
      ))}
    </div>
  )
})

const Assigning = component('sampleAssigning', (_, scope) => {
  const assigned$ = ObservableValue('Nobody')
  const people = load(scope, () => scope.service('TavrikStore').users().load())
  const holds = directive(userDnd(scope))
  // The drop hands over a person, of whom only the name is kept; the next drop replaces it.
  const takes = directive(userDndTarget(scope, ({ fullname }) => assigned$.setValue(fullname)))
  return () => (
    <div style="display: grid; gap: 8px">
      <div ref={holds} class="ui-line">
        <Loaded of={people}>
          {users =>
            users.slice(0, 5).map(({ id, fullname }) => (
              <span key={id} {...userDndSource(id)}>
                <Avatar name={fullname} size="l" />
              </span>
            ))
          }
        </Loaded>
      </div>
      <ListSection>
        <ListRow ref={takes} title="Book the room" right={assigned$.getValue()} />
      </ListSection>
    </div>
  )
})

export const states = {
  'Rows with handles': () => <Rows />,
  'Cards between columns': () => <Board />,
  'A person onto a row': () => <Assigning />,
}
