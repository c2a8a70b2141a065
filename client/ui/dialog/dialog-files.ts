/** Finds the file of a dialog by its name: `rename-list.dialog.tsx` holds `RenameListDialog`. It is loaded when it is first opened. */
import type { AnyDialog } from './dialog'

const files = import.meta.glob<Record<string, AnyDialog>>('/client/**/*.dialog.tsx')
const lettersOf = (name: string) =>
  name
    .replace(/\W/g, '')
    .toLowerCase()
    .replace(/dialog$/, '')
const byLetters = new Map(Object.entries(files).map(([path, open]) => [lettersOf(path.replace(/^.*\/|\.tsx$/g, '')), open]))

export async function loadDialog(name: string): Promise<AnyDialog> {
  const dialog = (await byLetters.get(lettersOf(name))?.())?.[name]
  if (!dialog) throw new Error(`No file ….dialog.tsx holds ${name}`)
  return dialog
}
