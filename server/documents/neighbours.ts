/**
 * Where many began to write at one place at the same time, the library finds the place of each by looking at all others
 * there. Two short updates could so stop a thread for minutes. Here each look is a step, of which `withinEffort` allows
 * only so many. What people really write takes some thousand.
 */
import * as Y from 'yjs'
import { spend, TooMuchEffort } from '#shared/utils/effort'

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

/**
 * The library holds a document in parts: each is what somebody typed in one go, or a block. People need years for so
 * many, a short program a second, and others wait while they are taken in.
 */
export const maxDocumentParts = 100_000
const unbounded = { read: Number.POSITIVE_INFINITY, changed: Number.POSITIVE_INFINITY, ofOneWriter: maxDocumentParts }
let left = unbounded

/** Throws `TooMuchEffort` for an update that brings or changes more than a whole document has. `before`: its parts. */
export function withinParts<T>(before: number, takeIn: () => T): T {
  left = { read: maxDocumentParts, changed: 2 * maxDocumentParts, ofOneWriter: Math.max(maxDocumentParts, before) }
  try {
    return takeIn()
  } finally {
    left = unbounded
  }
}
function countChanged({ id }: Y.Item, { doc }: Y.Transaction): void {
  if (left === unbounded) return
  // Whoever deletes letter by letter out of a long text takes it apart.
  const parts = doc.store.clients.get(id.client)?.length ?? 0
  if (--left.changed < 0 || parts > left.ofOneWriter) throw new TooMuchEffort()
}

const { readInfo } = Y.UpdateDecoderV1.prototype
Y.UpdateDecoderV1.prototype.readInfo = function (this: Y.UpdateDecoderV1) {
  if (--left.read < 0) throw new TooMuchEffort()
  return readInfo.call(this)
}
const { integrate, delete: remove } = Y.Item.prototype
Y.Item.prototype.integrate = function (this: Y.Item, transaction, offset) {
  countChanged(this, transaction)
  spend(countNeighbours(this))
  integrate.call(this, transaction, offset)
}
Y.Item.prototype.delete = function (this: Y.Item, transaction) {
  countChanged(this, transaction)
  remove.call(this, transaction)
}
