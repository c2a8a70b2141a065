/**
 * The page starts in three steps: see areas.ts. Texts and icons come with the first step that shows them, which is the last
 * one for everything that nobody names here.
 */
export const entrance = {
  /** The files of texts that the account screens need, and what can go wrong there. */
  texts: /^(account|core|model\.errors|shell(\.\w+)?|ui(\.(confirm|dialog|select|toast))?)\.json$/,
  /** The sources whose icons it has. */
  sources:
    /^client.(account|shell|ui.(action-sheet|button|confirm|dialog|field|input|load|marks|select|toast))\b(?!.*\.(sample|dialog)\.tsx$)/,
}
export const home = {
  texts: /^(changes|home|navigation)\.json$/,
  /**
   * The sources whose icons it has, and those of other files' texts that they name. What went wrong without a connection is
   * told as soon as the page opens.
   */
  sources:
    /^client.(home|navigation|organizations|lists.buttons|shell.(errors|identity|routes|updates)|ui.(drag|image.default-icons))\b(?!.*\.(sample|dialog|test)\.tsx?$)/,
}

/** Screens that people may see before the areas are there, with the files of their texts. @type {Record<string, string>} */
export const screens = { form: 'forms.run.json', account: 'account.screens.json', desktop: 'desktop.json' }
