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
  const savers = new Set<{ save: () => unknown }>()
  const saveAll = () => savers.forEach(({ save }) => void save())
  /** Since somebody has typed last. We send such events, too, to find out whether the page may be loaded anew. */
  let isToldByBrowser = false
  scope.listen<BeforeUnloadEvent>(window, 'beforeunload', event => {
    if (event.isTrusted) isToldByBrowser = true
    if (hasUnsavedChanges()) {
      event.preventDefault()
      event.returnValue = text('UNSAVED_CHANGES_CONFIRM_LEAVE')
    }
    saveAll()
  })
  // Before all that listen later: they send or write down what is saved here.
  scope.listen(window, 'pagehide', () => isToldByBrowser || saveAll())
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
      const saver = { save }
      savers.add(saver)
      return () => savers.delete(saver)
    },
    /** For the moment in which the page goes. */
    hasChangesNobodyWasAskedAbout: () => !isToldByBrowser && hasUnsavedChanges(),
  }
}
