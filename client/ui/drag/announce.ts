let region: HTMLElement | undefined

/** Has screen readers say something at once that others see happen. */
export function announce(words: string): void {
  if (region) {
    region.textContent = words
    return
  }
  region = Object.assign(document.createElement('div'), {
    className: 'tavrik-ui-announcements ui-hidden-text',
    role: 'alert',
  })
  document.body.append(region)
  region.textContent = words
}
