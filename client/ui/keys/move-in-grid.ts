import type { TargetedKeyboardEvent } from 'preact'

/**
 * Arrows move the focus among the children of a grid, by where they stand: how many fit into a line is the style
 * sheet's business.
 */
export function moveInGrid(event: TargetedKeyboardEvent<HTMLElement>): void {
  const cells = [...event.currentTarget.children] as HTMLElement[]
  const present = cells.indexOf(document.activeElement as HTMLElement)
  const { gridTemplateColumns, direction } = getComputedStyle(event.currentTarget)
  const columns = gridTemplateColumns.split(' ').length
  const forwards = direction === 'rtl' ? -1 : 1
  const steps: Partial<Record<string, number>> = {
    ArrowRight: forwards,
    ArrowLeft: -forwards,
    ArrowDown: columns,
    ArrowUp: -columns,
  }
  const step = steps[event.key]
  if (!step) return
  event.preventDefault()
  cells[present + step]?.focus()
}
