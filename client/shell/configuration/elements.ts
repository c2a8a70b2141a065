/**
 * Components that are chosen by name while the page runs: parts of the page that a product may replace, and what a
 * value decides. An area names its own in a file `<area>.elements.ts`; each is loaded when it is first shown.
 *
 *     const chatElements = defineElements({ 'tavrik-docked-chats': () => import('./docked/docked-chats').then(file =>
 * file.DockedChats) })
 *     export default chatElements
 *     declare module '#client/shell' { interface Elements extends ChatElements {} }
 *     type ChatElements = typeof chatElements
 */
import type { FunctionComponent } from 'preact'

// biome-ignore lint/suspicious/noExplicitAny: whatever its props are
type Open = () => Promise<FunctionComponent<any>>

/** Parts of the page that may be missing in a product. */
export interface Elements {
  'tavrik-background': Open
  'tavrik-navigation': Open
  'tavrik-navigation-sidebar': Open
  'tavrik-navigation-bar': Open
  'tavrik-footer': Open
  'tavrik-badge': Open
  'tavrik-docked-chats': Open
  'tavrik-mobile-accessory-bar': Open
  'tavrik-navigation-dialog-footer-content': Open
  'tavrik-app-settings': Open
  'tavrik-base-app-settings': Open
}
export type ElementName = keyof Elements & string
export type AttributesOf<Name extends ElementName> = Elements[Name] extends () => Promise<
  FunctionComponent<infer Props>
>
  ? Props
  : never

export const defineElements = <const E extends Partial<Record<`tavrik-${string}`, Open>>>(elements: E): E => elements

/** Every element by its name, provided by the start. */
export type ElementRegistry = ReadonlyMap<string, Open>

declare module '#client/core' {
  interface Services {
    Elements: ElementRegistry
  }
}
