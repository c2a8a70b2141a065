/** Where an element is scrolled to: by itself, or by a model that moves its content, as in long lists. */
import { type ObservableValue, peek, type Stop } from '#client/core'

export interface ScrollPosition {
  scrollTop: number
  scrollLeft: number
}

const models = new WeakMap<Element, ScrollPosition>()

/** For whoever scrolls what others have built: drags near the edge, wheels, keys. */
export const scrollPositionOf = (element: Element): ScrollPosition => models.get(element) ?? element

/** Says that these two move the element's content, until the returned end. */
export function scrolledBy(
  element: Element,
  scrollTop$: ObservableValue<number>,
  scrollLeft$: ObservableValue<number>,
): Stop {
  models.set(element, {
    get scrollTop() {
      return peek(scrollTop$)
    },
    set scrollTop(offset) {
      scrollTop$.setValue(offset)
    },
    get scrollLeft() {
      return peek(scrollLeft$)
    },
    set scrollLeft(offset) {
      scrollLeft$.setValue(offset)
    },
  })
  return () => models.delete(element)
}
