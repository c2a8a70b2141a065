import { type Scope, text } from '#client/core'
import { offerUndo } from '#client/shell'
import type { OpenListView } from '../open-view'

type SharedView = Pick<OpenListView, 'isPublic' | 'name'>
const told = new WeakSet<SharedView>()

/**
 * What somebody hides, sorts or groups in a view that everybody has changes before their colleagues' eyes. Said at the
 * first change, with the way back: whoever sets up a table makes many.
 */
export function showSharedViewToast(scope: Scope, view: SharedView, saved: Promise<unknown>): void {
  if (!view.isPublic || told.has(view)) return
  told.add(view)
  showChangeForAllToast(scope, text('VIEWS.CHANGED_FOR_ALL', { view: view.name }), saved)
}

/** Colleagues may be looking at what changed, so the way back is in the same notice. */
export function showChangeForAllToast(scope: Scope, title: string, saved: Promise<unknown>): void {
  const services = { TavrikStore: scope.service('TavrikStore'), ToastService: scope.service('ToastService') }
  offerUndo(services, { title, after: saved })
}
