import type { DialogName } from '#client/ui'

/** One way in which whole lists come here. A file `<name>.importer.ts` exports it as its default. */
export interface ListImporter {
  key: string
  id: string
  /** The name of the other program, in every language. */
  name: string
  iconClassNames: string
  /** The first page of its wizard. It gets the folder in which the lists are made. */
  dialog: DialogName
  /** Lower ones come first. */
  sortOrder: number
  /** It asks for the folder itself. */
  skipWorkspaceSelection?: boolean
  /** The others need a second window, or a file that no phone has. */
  isForPhones?: boolean
}

export const defineListImporter = (importer: ListImporter): ListImporter => importer
