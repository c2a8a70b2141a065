/**
 * The store's entrance, its areas, and what it needs for changes; the page's home. The build names their files in the
 * page.
 */
type Step = 'store' | 'store-areas' | 'handlers' | 'home'

/**
 * Brings files into the browser's cache, where a thread finds them too: scripts that name each other would else come
 * one after the other. Unlike an import that failed, this leaves nothing that the browser remembers.
 */
export function fetchAhead(...steps: Step[]): void {
  if (navigator.serviceWorker?.controller) return
  const files = steps.flatMap(
    step => document.querySelector<HTMLMetaElement>(`meta[name=tavrik-${step}]`)?.content.split(' ') ?? [],
  )
  void Promise.allSettled(files.map(async file => (await fetch(file)).blob()))
}
