/**
 * Finds the file of a dialog by its name: `rename-list.dialog.tsx` holds `RenameListDialog`. It is loaded when it is
 * first opened.
 */
import type { AnyDialog } from './dialog'

const lettersOf = (name: string) =>
  name
    .replace(/\W/g, '')
    .toLowerCase()
    .replace(/dialog$/, '')
const paths = new Map(
  Object.keys(import.meta.glob('/client/**/*.dialog.tsx')).map(path => [
    lettersOf(path.replace(/^.*\/|\.tsx$/g, '')),
    path,
  ]),
)

export const pathOfDialog = (name: string): string | undefined => paths.get(lettersOf(name))

export async function loadDialog(name: string): Promise<AnyDialog> {
  const { files } = await import('./dialog-imports')
  const dialog = (await files[pathOfDialog(name) ?? '']?.())?.[name]
  if (!dialog) throw new Error(`No file ….dialog.tsx holds ${name}`)
  return dialog
}
