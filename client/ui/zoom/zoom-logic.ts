/**
 * `TavrikZoomLogic`: how much something is magnified and shifted. Always true: zooming keeps the point under the
 * pointer in its place.
 */
import { clamp } from 'es-toolkit'
import { ObservableValue, type Point, peek } from '#client/core'

export interface Transformation {
  /** In the content's own pixels. */
  originX: number
  originY: number
  translateX: number
  translateY: number
  scale: number
}

const minZoom = 0.1
const maxZoom = 30
/** One step changes the scale by this part of itself. */
const step = 1 / 17

export type ZoomLogic = ReturnType<typeof TavrikZoomLogic>

/** `getPosition` says where the content's corner is on the screen now. */
export function TavrikZoomLogic({ getPosition }: { getPosition: () => { left: number; top: number } }) {
  const transformation$ = ObservableValue<Transformation>({
    originX: 0,
    originY: 0,
    translateX: 0,
    translateY: 0,
    scale: 1,
  })
  const change = (values: Partial<Transformation>) => transformation$.setValue({ ...peek(transformation$), ...values })
  return {
    transformation$: transformation$.readOnly(),
    reset: () => change({ translateX: 0, translateY: 0, scale: 1 }),
    zoom({ deltaScale, x, y }: Point & { deltaScale: number }): void {
      const { originX, originY, translateX, translateY, scale } = peek(transformation$)
      const { left, top } = getPosition()
      const shiftFor = (offset: number, origin: number) => (offset - origin * scale) * (1 - 1 / scale)
      change({
        originX: (x - left) / scale,
        originY: (y - top) / scale,
        translateX: translateX + shiftFor(x - left, originX),
        translateY: translateY + shiftFor(y - top, originY),
        scale: clamp(scale * (1 + deltaScale * step), minZoom, maxZoom),
      })
    },
    panBy({ originX, originY }: Pick<Transformation, 'originX' | 'originY'>): void {
      const { translateX, translateY } = peek(transformation$)
      change({ translateX: translateX + originX, translateY: translateY + originY })
    },
    panTo: ({ originX, originY, scale }: Pick<Transformation, 'originX' | 'originY' | 'scale'>) =>
      change({ translateX: originX, translateY: originY, scale }),
    isZoomedIn: () => transformation$.getValue().scale > 1,
    isZoomedOut: () => transformation$.getValue().scale < 1,
  }
}
