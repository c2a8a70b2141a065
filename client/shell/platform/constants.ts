/** In which host the page runs, worked out once. What kind of device it is, `#client/core` knows. */
import type { DesktopShell } from '../desktop/desktop-shell'

type Page = Pick<
  typeof globalThis,
  'tavrikDesktopShell' | 'tavrikLegacyDesktopShell' | 'tavrikIsInLegacyBrowser' | 'self' | 'top'
>

export function detectHost(page: Page) {
  const shell: DesktopShell = page.tavrikDesktopShell ?? {}
  const legacyShell = page.tavrikLegacyDesktopShell
  return {
    isInsideDesktopShell: Object.keys(shell).length > 0 || legacyShell?.isThere === true,
    isInWindowsStore: (shell.is?.windowsStore ?? legacyShell?.isFromWindowsStore) === true,
    isInLegacyBrowser: page.tavrikIsInLegacyBrowser === true,
    isInsideAnIframe: isFramed(page),
  }
}

/** A page of another origin around this one may keep its window to itself. */
function isFramed(page: Page): boolean {
  try {
    return page.self !== page.top
  } catch {
    return true
  }
}

export const host = detectHost(globalThis)
export const tavrikIsInsideDesktopShell: boolean = host.isInsideDesktopShell
export const tavrikInWindowsStore: boolean = host.isInWindowsStore
export const tavrikIsInLegacyBrowser: boolean = host.isInLegacyBrowser
export const tavrikIsInsideAnIframe: boolean = host.isInsideAnIframe
