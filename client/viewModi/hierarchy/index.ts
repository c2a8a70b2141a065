/** A list as the tree that its subentries form. It is opened by its name, `tavrik-hierarchy-view`. */
import type texts from '#localization/en/viewModi.hierarchy.json'

declare module '#client/core' {
  interface Texts extends HierarchyTexts {}
}
type HierarchyTexts = typeof texts
