/** Pictures of the screen, made of copies of its elements. They move while the router changes the real ones beneath. */

export interface ScreenCopy {
  element: HTMLElement
  /** Beside an element of the page, scrolled as its original was. */
  show(where: 'before' | 'after', neighbour: Element): void
}

const copyClass = 'tavrik-mobile-transition-container--clone'

export function copyOf(container: HTMLElement): ScreenCopy {
  const element = container.cloneNode(true) as HTMLElement
  const copies = [...element.querySelectorAll('*')]
  const scrolled = [...container.querySelectorAll('*')].flatMap(({ scrollTop, scrollLeft }, index) =>
    scrollTop || scrollLeft ? { copy: copies[index], top: scrollTop, left: scrollLeft } : [],
  )
  for (const copy of copies) {
    // Frames would load again, and radio buttons would take the choice from their originals.
    if (copy instanceof HTMLIFrameElement) copy.removeAttribute('src')
    if (copy instanceof HTMLInputElement) copy.removeAttribute('name')
  }
  element.classList.add(copyClass)
  element.inert = true
  element.setAttribute('aria-hidden', 'true')
  return {
    element,
    show(where, neighbour) {
      neighbour[where](element)
      for (const { copy, top, left } of scrolled) copy?.scrollTo({ top, left, behavior: 'instant' })
    },
  }
}

/** For a home screen that has not been shown yet. */
export function blankCopy(): ScreenCopy {
  const nest = (inner: HTMLElement | undefined, className: string) => {
    const element = Object.assign(document.createElement('div'), { className })
    if (inner) element.append(inner)
    return element
  }
  const classNames = [
    'tavrik-navigation-bar',
    'tavrik-navigation-bar-background',
    'tavrik-navigation-bar-container',
    'tavrik-inner-app-container',
  ]
  return copyOf(classNames.reduce(nest, undefined) as HTMLElement)
}
