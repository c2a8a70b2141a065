import type { ListElement } from '#contract/lists'

interface DroppedField {
  item: ListElement
  /** The fields of the dialog in their new order. */
  target: readonly ListElement[]
  targetIndex: number
}

/**
 * Behind which field a dragged one comes to stand in the whole list. The dialog may show only some of them: the others
 * keep their places.
 */
export function findAnchorId(elements: readonly ListElement[], { item, target, targetIndex }: DroppedField): number {
  const others = elements.filter(({ uuid }) => uuid !== item.uuid)
  const next = others.findIndex(({ uuid }) => uuid === target[targetIndex + 1]?.uuid)
  const anchor = target[targetIndex - 1] ?? others[next - 1]
  return anchor?.id ?? -1
}
