/** How much of a list is there, and what is on its way. `isOutdated`: too much has changed since to name it. */
export interface LoadState {
  at: 'unloaded' | 'loadingFirstPage' | 'loadingMore' | 'reloading' | 'loaded'
  isOutdated: boolean
}

export type LoadEvent = 'begin' | 'firstPage' | 'complete' | 'failure' | 'outdated'

export function nextLoadState({ at, isOutdated }: LoadState, event: LoadEvent): LoadState {
  switch (event) {
    case 'begin':
      return { at: at === 'unloaded' ? 'loadingFirstPage' : 'reloading', isOutdated: false }
    case 'firstPage':
      return { at: 'loadingMore', isOutdated }
    case 'complete':
      return { at: 'loaded', isOutdated }
    case 'failure':
      // A part must not pass for the whole: when it fails again, people read so.
      return { at: at === 'loadingFirstPage' ? 'unloaded' : 'loaded', isOutdated: isOutdated || at === 'loadingMore' }
    case 'outdated':
      return { at, isOutdated: true }
  }
}

/** One load after the other: the pages that one brings into the store can be told as too many changes, too. */
export const isReloadDue = ({ at, isOutdated }: LoadState): boolean =>
  isOutdated && (at === 'unloaded' || at === 'loaded')
