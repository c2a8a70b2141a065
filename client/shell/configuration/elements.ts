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

/** Every component that is chosen by its name; each file adds its own. */
export interface Elements {
  'tavrik-background': Open
  'tavrik-footer': Open
  'tavrik-mobile-accessory-bar': Open
  'tavrik-navigation-sidebar': Open
}
export type ElementName = keyof Elements & string
export type PropsOf<Name extends ElementName> = Elements[Name] extends () => Promise<FunctionComponent<infer Props>>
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
