/**
 * Containers between which items are sorted by dragging. `<Sortable>` is one of them; screens that draw their items by
 * themselves, as long lists do, `join` instead.
 * While an item is held, each container's `shown$` is its items as a drop would leave them, and its component draws
 * that.
 */
import { directive, type Observable, ObservableValue, peek, type Scope } from '#client/core'
import { dragging, handleSelector } from './dragging'
import {
  type Container,
  childrenOf,
  type DragContainerOptions,
  type DragSetOptions,
  type Preview,
  type SetState,
} from './set'
import { sort } from './sorting'

export interface DragSet<T, Of = undefined> {
  keyOf(item: T): unknown
  /** The element with the `ref` draws one child for each of `shown$`. It leaves the set when it leaves the page. */
  join(
    scope: Scope,
    container: DragContainerOptions<T, Of>,
  ): { ref: ReturnType<typeof directive<HTMLElement>>; shown$: Observable<readonly T[]> }
  /** The item that is held. */
  readonly dragged$: Observable<T | undefined>
}

const usualKey = (item: unknown): unknown => (item as { uuid?: string }).uuid ?? (item as { id?: number }).id ?? item

export function dragSet<T, Of = undefined>(owner: Scope, options: DragSetOptions<T, Of>): DragSet<T, Of> {
  const { keyOf = usualKey, isWhole, moves, inProgressClass } = options
  const set: SetState<T, Of> = {
    ...options,
    keyOf,
    containers: new Set(),
    preview$: ObservableValue<Preview<T, Of> | undefined>(undefined),
  }

  function shownIn(items$: DragContainerOptions<T, Of>['items$']): readonly T[] {
    const items = items$.getValue()
    const preview = set.preview$.getValue()
    if (!preview || (preview.isCopy && preview.items$ !== items$)) return items
    const key = keyOf(preview.item)
    const others = items.filter(item => keyOf(item) !== key)
    if (preview.items$ === items$) return others.toSpliced(preview.index, 0, preview.item)
    return others.length === items.length ? items : others
  }

  function enter(scope: Scope, container: Container<T, Of>) {
    const { element, shown$, of$, isDisabled$ } = container
    const childAround = (pressed: Element) => childrenOf(container).find(({ child }) => child.contains(pressed))
    const draggable = (pressed: Element) => {
      const isOurs =
        pressed.closest('[tavrik-ui-drag-and-drop]') === element && (isWhole || pressed.closest(handleSelector))
      // While the last drop is saved, the order on show is not yet that of the items.
      const found = isOurs && !peek(set.preview$) && !isDisabled$?.getValue() && childAround(pressed)
      const item = found ? peek(shown$)[found.index] : undefined
      return found && item !== undefined && moves?.(item, of$?.getValue() as Of) !== false ? found.child : undefined
    }
    element.setAttribute('tavrik-ui-drag-and-drop', '')
    set.containers.add(container)
    const stop = dragging(scope, {
      draggable,
      inProgressClass,
      start: drag => sort(set, container, childAround(drag.element)?.index ?? 0, drag),
    })(element)
    return () => {
      stop()
      set.containers.delete(container)
    }
  }

  return {
    keyOf,
    dragged$: owner.ComputedObservableValue(() => set.preview$.getValue()?.item),
    join(scope, joining) {
      const shown$ = scope.ComputedObservableValue(() => shownIn(joining.items$))
      return { shown$, ref: directive((element: HTMLElement) => enter(scope, { ...joining, element, shown$ })) }
    },
  }
}
