/** What a set of containers is made of. */
import type { Observable, ObservableValue } from '#client/core'
import type { DragDirection } from './places'

export interface ItemDrop<T, Of = undefined> {
  item: T
  /** The items of both containers in their new order; within one container they are the same. */
  source: readonly T[]
  sourceIndex: number
  target: readonly T[]
  targetIndex: number
  /** The item that it stands behind now: none in the first place. */
  before: T | undefined
  /** What the two containers stand for. */
  from: Of
  to: Of
}

export interface DragSetOptions<T, Of = undefined> {
  /** Not called for a drop at the old place. The new order stays on show until a returned promise has settled. */
  onDrop(dropped: ItemDrop<T, Of>): unknown
  /** Without it: `uuid`, `id`, or the item itself. */
  keyOf?(item: T): unknown
  direction?: DragDirection
  /** The copy keeps to it. */
  axis?: 'x' | 'y'
  /** Items have no `<DragHandle>`: they are held anywhere, by a finger after it has rested. */
  isWhole?: boolean
  moves?(item: T, from: Of): boolean
  accepts?(item: T, to: Of, from: Of): boolean
  /** It stays where it is, and the other container gets a copy. */
  copy?(item: T, from: Of): boolean
  /** Released outside of all containers it goes back, instead of staying where it was shown last. */
  revertOnSpill?: boolean
  /** Released there it is taken out. */
  onRemove?(removed: Pick<ItemDrop<T, Of>, 'item' | 'source' | 'sourceIndex' | 'from'>): unknown
  inProgressClass?: string
  dragAndDropScrolling?: boolean
}

export interface DragContainerOptions<T, Of> {
  items$: Observable<readonly T[]>
  /** What it stands for, such as a column. */
  of$?: Observable<Of>
  /** Said to those who can't see where an item has come to. */
  label$?: Observable<string | undefined>
  isDisabled$?: Observable<boolean | undefined>
  /** The index of the first child, where only a part of the items is drawn. */
  getOffset?(): number
  /** The index that a child shows, where they lie in any order. Negative for what is no item. */
  indexOf?(child: HTMLElement): number
}

export interface Container<T, Of> extends DragContainerOptions<T, Of> {
  element: HTMLElement
  shown$: Observable<readonly T[]>
}

/** Where the held item is shown. */
export interface Preview<T, Of> {
  item: T
  /** Stays in its own container too. */
  isCopy: boolean
  items$: DragContainerOptions<T, Of>['items$']
  index: number
}

export interface SetState<T, Of> extends DragSetOptions<T, Of> {
  keyOf(item: T): unknown
  containers: Set<Container<T, Of>>
  preview$: ObservableValue<Preview<T, Of> | undefined>
}

/** The children that show items, each with the index of its item. */
export function childrenOf<T, Of>({
  element,
  shown$,
  getOffset,
  indexOf,
}: Container<T, Of>): { child: HTMLElement; index: number }[] {
  const offset = getOffset?.() ?? 0
  const count = shown$.getValue().length
  return ([...element.children] as HTMLElement[])
    .map((child, position) => ({ child, index: indexOf?.(child) ?? position + offset }))
    .filter(({ index }) => index >= 0 && index < count)
}
