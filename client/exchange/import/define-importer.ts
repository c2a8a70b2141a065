import type { DialogName } from '#client/ui'
import type { PlatformServices } from '#contract/page-settings'

/** One way in which whole lists come here. A file `<name>.importer.ts` exports it as its default. */
export interface ListImporter {
  key: string
  id: string
  /** The name of the other program, in every language. */
  name: string
  iconClassNames: string
  /** The first page of its wizard. It gets the folder in which the lists are made. */
  dialog: DialogName
  /** In the app that has everything, this one comes first. Leaving it ends the import. */
  dialogBefore?: DialogName
  /** Lower ones come first. */
  sortOrder: number
  /** It asks for the folder itself. */
  skipWorkspaceSelection?: boolean
  /** The others need a second window, or a file that no phone has. */
  isForPhones?: boolean
  /** The server has to be connected with it. */
  service?: keyof PlatformServices
}

export const defineListImporter = (importer: ListImporter): ListImporter => importer
