/**
 * Paper flies in from both sides and falls, until somebody ends it. It is drawn over the whole page and catches no click.
 */
export interface Confetti {
  destroy(): void
}

const colors = ['#336edd', '#6a6de6', '#ad6bf0', '#e37de4', '#fcabb6']
const narrowWidthPx = 700
/** Of one emitter, ten times a second. */
const piecesPerTurn = { wide: 10, narrow: 3 }
const turnMs = 100
const lifeMs = 5000
/** In pixels a second, and a second squared. */
const gravity = 520

interface Piece {
  x: number
  y: number
  velocityX: number
  velocityY: number
  size: number
  color: string
  isRound: boolean
  angle: number
  turning: number
  /** Where it is in its roll: paper shows its edge again and again. */
  roll: number
  rolling: number
  wobble: number
  bornAt: number
}

const between = (least: number, most: number) => least + Math.random() * (most - least)

function makePiece(side: 'left' | 'right', width: number, height: number, now: number): Piece {
  const isNarrow = width <= narrowWidthPx
  const speed = isNarrow ? between(380, 560) : between(600, 1250)
  // Up and towards the middle, not all in one line.
  const direction = between(0.12, 0.42) * Math.PI
  return {
    x: side === 'left' ? 0 : width,
    y: height / 2,
    velocityX: Math.cos(direction) * speed * (side === 'left' ? 1 : -1),
    velocityY: -Math.sin(direction) * speed,
    size: between(6, 12),
    color: colors[Math.floor(Math.random() * colors.length)] as string,
    isRound: Math.random() < 0.5,
    angle: between(0, 2 * Math.PI),
    turning: between(-4, 4),
    roll: between(0, 2 * Math.PI),
    rolling: between(6, 12),
    wobble: between(0, 2 * Math.PI),
    bornAt: now,
  }
}

function move(piece: Piece, seconds: number): void {
  const drag = Math.exp(-1.1 * seconds)
  piece.velocityX *= drag
  piece.velocityY = piece.velocityY * drag + gravity * seconds
  piece.wobble += 5 * seconds
  piece.x += (piece.velocityX + Math.sin(piece.wobble) * 30) * seconds
  piece.y += piece.velocityY * seconds
  piece.angle += piece.turning * seconds
  piece.roll += piece.rolling * seconds
}

function draw(context: CanvasRenderingContext2D, piece: Piece, now: number): void {
  const { x, y, size, color, isRound, angle, roll, bornAt } = piece
  const age = (now - bornAt) / lifeMs
  context.save()
  context.globalAlpha = Math.min(1, 3 * (1 - age))
  context.translate(x, y)
  context.rotate(angle)
  context.scale(1, Math.cos(roll))
  context.fillStyle = color
  context.beginPath()
  if (isRound) context.arc(0, 0, size / 2, 0, 2 * Math.PI)
  else context.rect(-size / 2, -size / 2, size, size)
  context.fill()
  context.restore()
}

export function throwConfetti(): Confetti {
  const canvas = document.createElement('canvas')
  canvas.className = 'tavrik-confetti'
  canvas.setAttribute('aria-hidden', 'true')
  document.body.append(canvas)
  const context = canvas.getContext('2d')
  let pieces: Piece[] = []
  let [frame, last, nextTurn] = [0, performance.now(), 0]

  function fitCanvas(): void {
    const density = Math.min(devicePixelRatio || 1, 2)
    canvas.width = innerWidth * density
    canvas.height = innerHeight * density
    context?.setTransform(density, 0, 0, density, 0, 0)
  }
  function render(now: number): void {
    // After a pause, such as in a hidden tab, it goes on from where it was.
    const seconds = Math.min(now - last, 50) / 1000
    last = now
    const width = innerWidth
    const height = innerHeight
    if (now >= nextTurn) {
      const count = width <= narrowWidthPx ? piecesPerTurn.narrow : piecesPerTurn.wide
      for (let index = 0; index < count; index++)
        pieces.push(makePiece('left', width, height, now), makePiece('right', width, height, now))
      nextTurn = now + turnMs
    }
    for (const piece of pieces) move(piece, seconds)
    pieces = pieces.filter(({ y, bornAt, size }) => y < height + size && now - bornAt < lifeMs)
    context?.clearRect(0, 0, width, height)
    for (const piece of pieces) if (context) draw(context, piece, now)
    frame = requestAnimationFrame(render)
  }

  fitCanvas()
  addEventListener('resize', fitCanvas)
  frame = requestAnimationFrame(render)
  return {
    destroy() {
      cancelAnimationFrame(frame)
      removeEventListener('resize', fitCanvas)
      canvas.remove()
    },
  }
}
