/** Where people find their lists: the home screen, and the screen of a folder. Both are shown by their names. */
import type texts from '#localization/en/home.json'

declare module '#client/core' {
  interface Texts extends HomeTexts {}
}
type HomeTexts = typeof texts
