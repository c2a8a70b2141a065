import './drag.css'
import { type ComponentChildren, Fragment, type JSX } from 'preact'
import { component, peek, text } from '#client/core'
import { Icon } from '../icons/icon'
import { classes } from '../styles/classes'
import { type DragSet, dragSet } from './drag-set'
import type { DragSetOptions } from './set'

interface Shared<T> {
  items: readonly T[]
  /** One element for each item. */
  children: (item: T, index: number) => ComponentChildren
  /** What stands behind the items and stays there, such as a tile that adds one. */
  after?: ComponentChildren
  class?: string
  label?: string
  isDisabled?: boolean
}

/** Alone it takes the options of a set, which are read once. With others it takes their set, and what it stands for. */
type SortableProps<T, Of> = Shared<T> & ((DragSetOptions<T> & { set?: never }) | { set: DragSet<T, Of>; of: Of })

type AllProps = Shared<unknown> & { options: DragSetOptions<unknown>; set?: DragSet<unknown, unknown>; of?: unknown }

const Items = component<AllProps>(
  'tavrikUiDragAndDrop',
  ({ items$, children, after$, class$, label$, isDisabled$, options$, set$, of$ }, scope) => {
    const own = () =>
      dragSet(scope, { ...peek(options$), onDrop: dropped => peek(options$).onDrop(dropped) }) as DragSet<
        unknown,
        unknown
      >
    const set = peek(set$) ?? own()
    const { ref, shown$ } = set.join(scope, { items$, of$, label$, isDisabled$ })
    return () => (
      <div ref={ref} class={classes('tavrik-ui-drag-and-drop', class$.getValue())}>
        {shown$.getValue().map((item, index) => (
          <Fragment key={set.keyOf(item)}>{children(item, index)}</Fragment>
        ))}
        {after$.getValue()}
      </div>
    )
  },
)

/**
 * Items whose order people change by dragging:
 *
 *     <Sortable items={fields} axis="y" onDrop={({ item, before }) => save(item, before)}>
 *       {field => <ListRow title={field.name} left={<DragHandle name={field.name} />} />}
 *     </Sortable>
 */
export function Sortable<T, Of = undefined>(props: SortableProps<T, Of>): JSX.Element {
  return <Items {...(props as unknown as AllProps)} options={props as DragSetOptions<unknown>} />
}

/** Where an item is held. Its name tells those who can't see which one it moves. */
export const DragHandle = ({ name }: { name: string }) => (
  <button
    type="button"
    class="ui-drag-handle"
    data-drag-handle
    aria-label={text('UI.DRAG.MOVE', { name })}
    aria-description={text('UI.DRAG.HOW')}
  >
    <Icon name="grip-vertical" />
  </button>
)
