/** How much is new, on the sign of the desktop app: in the dock, or over its button in the taskbar of Windows. */
import type { DesktopShell } from './desktop-shell'

const size = 32
/** What fits into the disc across. */
const diagonal = 28

/** Shows the count from now on. One who was here before may have left theirs there. */
export function makeBadge({ is, icon, dock }: DesktopShell): (count: number) => void {
  let last: number | undefined
  const show = is?.windows ? icon?.setOverlayIconFromDataURL && showOverlay : showInDock
  function showOverlay(count: number): void {
    const description = `${count} notification${count > 1 ? 's' : ''}`
    icon?.setOverlayIconFromDataURL?.(count ? drawOverlay(count) : null, count ? description : '')
  }
  function showInDock(count: number): void {
    dock?.setBadgeCount?.(count)
  }
  return count => {
    if (count === last) return
    last = count
    show?.(count)
  }
}

/** A red disc with the count in it, as a data URL. */
function drawOverlay(count: number): string {
  const canvas = Object.assign(document.createElement('canvas'), { width: size, height: size })
  const context = canvas.getContext('2d')
  if (!context) return canvas.toDataURL()
  const half = size / 2
  context.fillStyle = 'red'
  context.beginPath()
  context.arc(half, half, half, 0, 2 * Math.PI)
  context.fill()

  const label = count > 99 ? '99+' : String(count)
  const setFont = (pixels: number) => {
    context.font = `bold ${pixels}px sans-serif`
  }
  setFont(size)
  const { width } = context.measureText(label)
  const scale = (diagonal * Math.cos(Math.atan(size / width))) / width
  if (scale < 1) setFont(Math.floor(size * scale))
  context.fillStyle = 'white'
  context.textAlign = 'center'
  context.textBaseline = 'middle'
  context.fillText(label, half, half + 1)
  return canvas.toDataURL()
}
