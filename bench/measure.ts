/** How every figure is taken: medians of five runs, both sides in turn, after both gave the same result. */
import { isEqual } from 'es-toolkit'

export interface Figure {
  name: string
  value: number
  /** The times of both sides. */
  note?: string
}

export const median = (values: number[]): number =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] as number

/** Milliseconds, the median of some runs. */
export async function time(run: () => unknown, runs = 5): Promise<number> {
  const times: number[] = []
  for (let count = 0; count < runs; count++) {
    const began = performance.now()
    await run()
    times.push(performance.now() - began)
  }
  return median(times)
}

/** How many times as long `ours` takes as `plain`. */
export async function compare<T>(
  name: string,
  ours: () => T | Promise<T>,
  plain: () => T | Promise<T>,
): Promise<Figure> {
  if (!isEqual(await ours(), await plain())) throw new Error(`${name}: the two sides do not give the same result`)
  const times: [number, number][] = []
  for (let count = 0; count < 5; count++) times.push([await time(ours, 1), await time(plain, 1)])
  const own = median(times.map(([value]) => value))
  const other = median(times.map(([, value]) => value))
  return { name, value: own / other, note: `${own.toFixed(2)} ms against ${other.toFixed(2)} ms` }
}
