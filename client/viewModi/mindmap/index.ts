/** A list as a mind map: the current one, which shows subentries, and the former one, a drawing whose nodes are entries. */
import type texts from '#localization/en/viewModi.mindmap.json'

declare module '#client/core' {
  interface Texts extends MindmapTexts {}
}
type MindmapTexts = typeof texts
