/** What lines are drawn with. The kinds with a pattern fill them with a tile in the colour of the line. */
import { type BaseBrush, type Canvas, CircleBrush, PatternBrush, PencilBrush, SprayBrush } from 'fabric'

/** By the ids of `brushOptions`. */
export function makeBrush(canvas: Canvas, id: string): BaseBrush {
  if (id === 'CircleBrush') return new CircleBrush(canvas)
  if (id === 'SprayBrush') return new SprayBrush(canvas)
  if (id === 'PatternBrush') return new PatternBrush(canvas)
  const drawTile = tiles[id]
  return drawTile ? new TileBrush(canvas, drawTile) : new PencilBrush(canvas)
}

type DrawTile = (color: string) => HTMLCanvasElement

function makeTile(size: number, draw: (context: CanvasRenderingContext2D) => void): HTMLCanvasElement {
  const tile = Object.assign(document.createElement('canvas'), { width: size, height: size })
  const context = tile.getContext('2d')
  if (context) draw(context)
  return tile
}
const line =
  (from: readonly [number, number], to: readonly [number, number]): DrawTile =>
  color =>
    makeTile(10, context => {
      context.strokeStyle = color
      context.lineWidth = 5
      context.moveTo(...from)
      context.lineTo(...to)
      context.stroke()
    })

const squareSide = 10
const diamondWidth = squareSide * Math.SQRT2
const tiles: Readonly<Record<string, DrawTile>> = {
  hline: line([0, 5], [10, 5]),
  vline: line([5, 0], [5, 10]),
  square: color =>
    makeTile(12, context => {
      context.fillStyle = color
      context.fillRect(0, 0, squareSide, squareSide)
    }),
  diamond: color =>
    makeTile(diamondWidth + 5, context => {
      context.fillStyle = color
      context.translate(diamondWidth / 2, 0)
      context.rotate(Math.PI / 4)
      context.fillRect(0, 0, squareSide, squareSide)
    }),
}

class TileBrush extends PatternBrush {
  readonly #drawTile: DrawTile

  constructor(canvas: Canvas, drawTile: DrawTile) {
    super(canvas)
    this.#drawTile = drawTile
  }

  /** Asked for at every stroke, so the tile has the colour of the line. */
  override getPatternSrc(): HTMLCanvasElement {
    return this.#drawTile(this.color)
  }
}
