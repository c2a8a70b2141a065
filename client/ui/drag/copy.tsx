/** The copy that follows the pointer, above everything else. */
import type { ComponentChildren } from 'preact'
import { mount, type Point, peek, tweenTranslate } from '#client/core'
import { classes } from '../styles/classes'
import type { Drag } from './dragging'

interface CopyOptions {
  /** It moves along this one only. */
  axis?: 'x' | 'y'
  /** What is copied, when it is not the dragged element. */
  of?: HTMLElement
  /** Shown instead of a copy, in a box as wide as the element. */
  content?: ComponentChildren
  /** Without ground and shadow, as for a face. */
  isBare?: boolean
  class?: string
}

export interface DraggedCopy {
  readonly element: HTMLElement
  /** Leaves the pointer for the place of that element. Where there is none, it is done at once. */
  glideTo(target: Element | null | undefined, duration?: number): Promise<void>
}

/** It goes with the drag. A pointer keeps its grip on it. */
export function followWithCopy(
  { scope, element, start, point$ }: Drag,
  { axis, of = element, content, isBare, class: added }: CopyOptions = {},
): DraggedCopy {
  const { left, top, width, height, scrolled } = findSeenPart(of)
  const copy = content ? document.createElement('div') : lifeless(of)
  if (content) mount(scope, copy, content)
  copy.className = classes(copy.className, 'tavrik-ui-drag-mirror', isBare && 'tavrik-ui-drag-mirror--bare', added)
  // Long lists place their rows by styles of their own.
  Object.assign(copy.style, {
    width: `${width}px`,
    height: content ? '' : `${height}px`,
    position: '',
    inset: '',
    transform: '',
  })
  const outermost = inSurroundingsOf(of, copy)
  outermost.inert = true
  document.body.append(outermost)
  scope.own(() => outermost.remove())
  if (scrolled) {
    copy.style.overflow = 'hidden'
    copy.scrollLeft = scrolled.scrollLeft
  }
  copy.classList.toggle(
    'tavrik-ui-drag-mirror--grounded',
    !isBare && getComputedStyle(copy).backgroundColor === 'rgba(0, 0, 0, 0)',
  )

  let place: Point = { x: left, y: top }
  const put = (point: Point) => {
    place = point
    copy.style.translate = `${point.x}px ${point.y}px`
  }
  const follow = ({ x, y }: Point) =>
    put({ x: axis === 'y' ? left : left + x - start.x, y: axis === 'x' ? top : top + y - start.y })
  follow(peek(point$))
  scope.own(point$.onChange(follow))

  return {
    element: copy,
    async glideTo(target, duration = 180) {
      if (!target?.isConnected) return
      copy.classList.add('is-landing')
      await tweenTranslate({ from: place, to: () => toPoint(findSeenPart(target)), duration, onTick: put })
    },
  }
}

interface SeenPart extends Pick<DOMRect, 'left' | 'top' | 'width' | 'height'> {
  /** What shows only a part of it. */
  scrolled?: Element
}
/** The row of a wide table begins far outside of it: its copy shows what is in sight, and what is frozen there. */
function findSeenPart(element: Element): SeenPart {
  const { left, top, width, height } = element.getBoundingClientRect()
  const scrolled = element.parentElement?.closest('.ui-scroll')
  const frame = scrolled?.getBoundingClientRect()
  if (!scrolled || !frame || width <= frame.width) return { left, top, width, height }
  return { left: frame.left, top, width: frame.width, height, scrolled }
}
const toPoint = ({ left, top }: SeenPart): Point => ({ x: left, y: top })

/** Nobody finds it by an id, and a radio button in it takes the choice from no other. */
function lifeless(element: HTMLElement): HTMLElement {
  const copy = element.cloneNode(true) as HTMLElement
  for (const part of [copy, ...copy.querySelectorAll('[id], [name]')])
    for (const name of ['id', 'name']) part.removeAttribute(name)
  return copy
}

/**
 * Boxless stand-ins for all that lies around the element: with their classes, the copy looks the same at the end of the
 * page.
 */
function inSurroundingsOf(element: HTMLElement, copy: HTMLElement): HTMLElement {
  let inner = copy
  for (let around = element.parentElement; around && around !== document.body; around = around.parentElement) {
    const standIn = Object.assign(document.createElement('div'), {
      className: `${around.className} tavrik-ui-drag-and-drop-mirror-container`,
    })
    standIn.style.cssText = around.style.cssText
    if (around.dir) standIn.dir = around.dir
    standIn.append(inner)
    inner = standIn
  }
  return inner
}
