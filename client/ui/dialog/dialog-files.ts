/**
 * Finds the file of a dialog by its name: `rename-list.dialog.tsx` holds `RenameListDialog`. It is loaded when it is
 * first opened. Until then only the names are there: the page's first script would grow with every new path.
 */
import { dialogs } from 'virtual:dialogs'
import type { AnyDialog } from './dialog'
import { lettersOf } from './dialog-letters'

const known = new Set(dialogs.split(' '))

export const isDialogThere = (name: string): boolean => known.has(lettersOf(name))

export async function loadDialog(name: string): Promise<AnyDialog> {
  const { files, pathOfDialog } = await import('./dialog-imports')
  const dialog = (await files[pathOfDialog(name) ?? '']?.())?.[name]
  if (!dialog) throw new Error(`No file ….dialog.tsx holds ${name}`)
  return dialog
}
