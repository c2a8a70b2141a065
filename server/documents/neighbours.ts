/**
 * Where many began to write at one place at the same time, the library finds the place of each by looking at all others
 * there. Two short updates could so stop a thread for minutes. Here each look is a step, of which `withinEffort` allows
 * only so many. What people really write takes some thousand.
 */
import * as Y from 'yjs'
import { spend } from '#shared/utils/effort'

function countNeighbours({ parent, parentSub, left, right }: Y.Item): number {
  // Usually nobody has put anything in between.
  if (!(parent instanceof Y.AbstractType) || (left && left.right === right)) return 0
  let count = 0
  if (parentSub === null) {
    for (let next = left ? left.right : parent._start; next && next !== right; next = next.right) count++
  } else {
    // The last value of an attribute knows those before it.
    for (let last = parent._map.get(parentSub) ?? null; last; last = last.left) count++
  }
  return count
}

const { integrate } = Y.Item.prototype
Y.Item.prototype.integrate = function (this: Y.Item, transaction, offset) {
  spend(countNeighbours(this))
  integrate.call(this, transaction, offset)
}
