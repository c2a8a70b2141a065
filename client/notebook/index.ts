/** Notebooks: pages of blocks that refer to each other. The block editor itself is a view of lists. */
import type texts from '#localization/en/notebook.json'

export type * from './services/types'

declare module '#client/core' {
  interface Texts extends NotebookTexts {}
}
type NotebookTexts = typeof texts
