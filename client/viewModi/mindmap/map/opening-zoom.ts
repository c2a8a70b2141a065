import type { NodeBox, NodeSize } from './geometry'

/** Smaller than this, titles take an effort to read. */
const minOpeningZoom = 0.6

/** A map opens as a whole where its titles can still be read, and never larger than full size. */
export function findOpeningZoom({ width, height }: Pick<NodeBox, 'width' | 'height'>, sight: NodeSize): number {
  const fitting = Math.min(sight.width / width, sight.height / height)
  return Math.min(Math.max(fitting, minOpeningZoom), 1)
}
