/** Tells of an element's size, at first and whenever it changes. */
import type { ObservableValue, Stop } from '../reactive/observable'

export interface ElementSize {
  width: number
  height: number
  /** With padding and border. */
  outerWidth: number
  outerHeight: number
}

type Sizes = { [K in keyof ElementSize as `${K}$`]?: ObservableValue<number> }

/** Made in set-up for a `directive`, or a `ref`: `directive(observeSize({ width$ }))`. */
export const observeSize =
  (sizes: Sizes, onSizeChanged?: (size: ElementSize, element: Element) => void) =>
  (element: Element): Stop => {
    const observer = new ResizeObserver(([entry]) => {
      const content = entry?.contentBoxSize[0]
      const border = entry?.borderBoxSize[0]
      if (!content || !border) return
      const size = {
        width: content.inlineSize,
        height: content.blockSize,
        outerWidth: border.inlineSize,
        outerHeight: border.blockSize,
      }
      for (const [name, value] of Object.entries(size)) sizes[`${name as keyof ElementSize}$`]?.setValue(value)
      onSizeChanged?.(size, element)
    })
    observer.observe(element)
    return () => observer.disconnect()
  }
