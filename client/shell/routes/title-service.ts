/** `TavrikTitleService`: what the window is called. */
import { ObservableValue, Scope } from '#client/core'

/** A function is asked again whenever what it read changes: the language, a name. */
export type Title = string | (() => string | undefined)
export const readTitle = (title: Title | undefined): string | undefined =>
  typeof title === 'function' ? title() : title

export interface TavrikTitleService {
  /** Without a text: what the page is called by itself. */
  setTitle(title?: Title): void
}

declare module '#client/core' {
  interface Services {
    TavrikTitleService: TavrikTitleService
  }
}

export function makeTitleService(): TavrikTitleService {
  const usual = document.title
  const title$ = ObservableValue<Title | undefined>(undefined)
  new Scope('TavrikTitleService').createEffect(() => {
    document.title = readTitle(title$.getValue()) || usual
  })
  return { setTitle: title => title$.setValue(title) }
}
