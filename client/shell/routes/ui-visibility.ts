/**
 * `UiVisibilityService`: the parts of a list's screen that a published link, or the page around the frame, leaves out.
 */
import { mapValues } from 'es-toolkit'
import { ObservableValue } from '#client/core'

const uiElements = {
  filters: 'filters',
  views: 'views',
  workspaceLists: 'workspaceLists',
  listName: 'listName',
  /** Left out where the preview of a template is shown to people who are signed in. */
  signIn: 'signIn',
} as const
export type UiVisibilityService = ReturnType<typeof makeUiVisibilityService>

declare module '#client/core' {
  interface Services {
    UiVisibilityService: UiVisibilityService
  }
}

/** A drawing that asks follows the answer. */
export function makeUiVisibilityService() {
  const hidden$ = ObservableValue.withOptions<readonly string[]>([], { distinctUntilChanged: true })
  return {
    getUiElements: () => uiElements,
    getHiddenUiElements: () => hidden$.getValue(),
    /** The names come from links: those of no part are dropped. */
    setHiddenUiElements: (names: readonly string[]) =>
      hidden$.setValue(names.filter(name => Object.hasOwn(uiElements, name))),
    /** True for what is shown. */
    getUiVisibilityMap: () => mapValues(uiElements, name => !hidden$.getValue().includes(name)),
    onChange: (callback: () => void) => hidden$.onChange(() => callback()),
  }
}
