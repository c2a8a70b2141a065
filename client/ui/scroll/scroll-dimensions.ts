import { type Observable, ObservableValue, type Scope } from '#client/core'

export interface ScrollDimensions {
  /** What is in sight. */
  readonly width: number
  readonly height: number
  /** What there is. */
  readonly scrollWidth: number
  readonly scrollHeight: number
}

const measure = (element: Element): ScrollDimensions => ({
  width: element.clientWidth,
  height: element.clientHeight,
  scrollWidth: element.scrollWidth,
  scrollHeight: element.scrollHeight,
})

/** Follows the element and its children. It tells real changes only, so that nobody measures anew for nothing. */
export function scrollDimensions(scope: Scope, element: Element): Observable<ScrollDimensions> {
  const dimensions$ = ObservableValue.withOptions(measure(element), { distinctUntilChanged: true })
  const update = () => dimensions$.setValue(measure(element))
  const sizes = new ResizeObserver(update)
  const children = new MutationObserver(changes => {
    for (const { addedNodes, removedNodes } of changes) {
      for (const node of addedNodes) if (node instanceof Element) sizes.observe(node)
      for (const node of removedNodes) if (node instanceof Element) sizes.unobserve(node)
    }
    update()
  })
  for (const each of [element, ...element.children]) sizes.observe(each)
  children.observe(element, { childList: true })
  scope.own(() => sizes.disconnect())
  scope.own(() => children.disconnect())
  // Content further inside may grow out of a child that keeps its size.
  scope.listen(element, 'tavrik-ui-scrollpane-update', update)
  return dimensions$.readOnly()
}
