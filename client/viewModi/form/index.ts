/** A list asks for its entries: the designer of its form, the form itself, and its answers. Opened by its name. */
import type texts from '#localization/en/viewModi.form.json'

declare module '#client/core' {
  interface Texts extends FormDesignerTexts {}
}
type FormDesignerTexts = typeof texts
