/**
 * Undo and redo for a canvas. A step holds which objects there are and how they lie, not copies of them: pictures are neither
 * loaded nor drawn anew.
 */
import type { Canvas, FabricObject } from 'fabric'
import { util } from 'fabric'
import { type Observable, ObservableValue } from '#client/core'

interface ObjectState {
  object: FabricObject
  /** On the canvas, also while several are selected together. */
  matrix: ReturnType<FabricObject['calcTransformMatrix']>
  values: Readonly<Record<string, unknown>>
}
type Snapshot = readonly ObjectState[]

/** What toolbar and hands change in an object besides its place. */
const followed = ['fill', 'stroke', 'text', 'fontSize', 'width'] as const
const maxSteps = 200

const read = (canvas: Canvas): Snapshot =>
  canvas.getObjects().map(object => ({
    object,
    matrix: object.calcTransformMatrix(),
    values: Object.fromEntries(followed.map(name => [name, object.get(name)])),
  }))

export interface DrawingHistory {
  /** True while something can be undone. */
  readonly hasContent$: Observable<boolean>
  readonly canRedo$: Observable<boolean>
  undo(): void
  redo(): void
  /** What lies there now is the beginning. */
  reset(): void
  /** Several changes that are one step. */
  asOneStep(change: () => void): void
}

export function followHistory(canvas: Canvas): DrawingHistory {
  const hasContent$ = ObservableValue(false)
  const canRedo$ = ObservableValue(false)
  let present = read(canvas)
  let past: Snapshot[] = []
  let future: Snapshot[] = []
  let isQuiet = false

  const note = () => {
    if (isQuiet) return
    past = [...past, present].slice(-maxSteps)
    future = []
    present = read(canvas)
    hasContent$.setValue(true)
    canRedo$.setValue(false)
  }
  for (const event of ['object:added', 'object:removed', 'object:modified'] as const) canvas.on(event, note)

  function quietly(change: () => void): void {
    isQuiet = true
    try {
      change()
    } finally {
      isQuiet = false
    }
  }
  function show(snapshot: Snapshot): void {
    quietly(() => {
      canvas.discardActiveObject()
      canvas.remove(...canvas.getObjects())
      for (const { object, matrix, values } of snapshot) {
        object.set(values)
        util.applyTransformToObject(object, matrix)
        object.setCoords()
        canvas.add(object)
      }
    })
    present = snapshot
    hasContent$.setValue(past.length > 0)
    canRedo$.setValue(future.length > 0)
    canvas.requestRenderAll()
  }

  return {
    hasContent$: hasContent$.readOnly(),
    canRedo$: canRedo$.readOnly(),
    undo() {
      const last = past.at(-1)
      if (!last) return
      past = past.slice(0, -1)
      future = [...future, present]
      show(last)
    },
    redo() {
      const next = future.at(-1)
      if (!next) return
      future = future.slice(0, -1)
      past = [...past, present]
      show(next)
    },
    reset() {
      past = []
      future = []
      present = read(canvas)
      hasContent$.setValue(false)
      canRedo$.setValue(false)
    },
    asOneStep(change) {
      quietly(change)
      note()
    },
  }
}
