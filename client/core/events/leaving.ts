/**
 * What is typed when the page goes: it is saved, or the browser asks. iPhones and iPads never send `beforeunload`, and no
 * browser does so for a tab that it ends itself. There `pagehide` is the last moment, and nobody can be asked.
 */
import type { Stop } from '../reactive/observable'
import type { Scope } from '../reactive/scope'
import { text } from '../text/texts'

export function makeLeaving(scope: Scope) {
  const questions = new Set<{ shouldConfirm?: () => unknown }>()
  const hasUnsavedChanges = () => [...questions].some(({ shouldConfirm }) => shouldConfirm?.() !== false)
  /** Since somebody has typed last. We send such events, too, to find out whether the page may be loaded anew. */
  let isToldByBrowser = false
  scope.listen<BeforeUnloadEvent>(window, 'beforeunload', event => {
    if (event.isTrusted) isToldByBrowser = true
    if (!hasUnsavedChanges()) return
    event.preventDefault()
    event.returnValue = text('UNSAVED_CHANGES_CONFIRM_LEAVE')
  })
  for (const type of ['beforeinput', 'input'])
    scope.listen(window, type, () => (isToldByBrowser = false), { capture: true })

  return {
    /** The browser asks before the page is left, unless `shouldConfirm` answers false just then. */
    confirmUnsavedChangesBeforeUnload(shouldConfirm?: () => unknown): Stop {
      const question = { shouldConfirm }
      questions.add(question)
      return () => questions.delete(question)
    },
    /** Whatever is answered. */
    saveBeforeUnload(save: () => unknown): Stop {
      const life = scope.child('saves before the page goes')
      life.listen(window, 'beforeunload', () => void save())
      // First of all: the store's own line ends with this event.
      life.listen(window, 'pagehide', () => void (isToldByBrowser || save()), { capture: true })
      return () => life.end()
    },
    /** For the moment in which the page goes. */
    hasChangesNobodyWasAskedAbout: () => !isToldByBrowser && hasUnsavedChanges(),
  }
}
