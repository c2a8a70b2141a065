/**
 * The outline of a notebook: pages and blocks that are written in place. Opened by its name, `tavrik-outline`, on screens
 * that have loaded the module "tavrik.quillbrook".
 */
import type texts from '#localization/en/viewModi.outline.json'

export type { OutlineProps } from './outline'

declare module '#client/core' {
  interface Texts extends OutlineTexts {}
}
type OutlineTexts = typeof texts
