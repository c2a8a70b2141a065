/** The arithmetic of sliders and ranges, apart from pointers and pages. */

export interface Scale {
  min: number
  max: number
  /** Whole numbers only, else two decimals. */
  isInteger?: boolean
}

export const clamp = (value: number, { min, max }: Scale): number => Math.min(Math.max(value, min), max)

/** Where a value stands, from 0 to 1. */
export function ratioOf(value: number, scale: Scale): number {
  const { min, max, isInteger } = scale
  const ratio = ((isInteger ? Math.round(value) : value) - min) / (max - min)
  return Number.isNaN(ratio) ? 0 : Math.min(Math.max(ratio, 0), 1)
}

/** The value under a point of the track, given from 0 to 1. */
export function valueAt(ratio: number, { min, max, isInteger }: Scale): number {
  const value = min + Math.min(Math.max(ratio, 0), 1) * (max - min)
  if (!Number.isFinite(value)) return min
  return isInteger ? Math.round(value) : Math.round(value * 100) / 100
}

/** How far an arrow key goes: by one, and on a track that is no longer than that by a hundredth of it. */
export const keyStep = ({ min, max, isInteger }: Scale): number => (isInteger || max - min > 1 ? 1 : (max - min) / 100)

export type Knob = 'lower' | 'upper'

/** The knob that a press means: the nearer one, and of two that are equally near the lower. */
export const knobAt = (ratio: number, lower: number, upper: number): Knob =>
  Math.abs(ratio - lower) <= Math.abs(ratio - upper) ? 'lower' : 'upper'

/** Knobs don't pass each other: the hand takes over the other one, and this position sets nothing yet. */
export function moveKnob(
  knob: Knob,
  value: number,
  { lower, upper }: Record<Knob, number>,
): { knob: Knob; value?: number } {
  const isBeyond = knob === 'lower' ? value > upper : value < lower
  return isBeyond ? { knob: knob === 'lower' ? 'upper' : 'lower' } : { knob, value }
}
