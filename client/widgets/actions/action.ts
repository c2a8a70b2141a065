/** A button of the actions widget, as it is stored. */
export interface WidgetAction {
  uuid: string
  buttonText: string
  type: 'form' | 'link'
  /** What it was called when it was made. */
  title: string
  /** Of a link, as somebody typed it. */
  url?: string | null
  formViewUuid?: string | null
  listId?: number | null
}
export const readActions = (settings: object | null | undefined): readonly WidgetAction[] =>
  (settings as { actions?: readonly WidgetAction[] } | null | undefined)?.actions ?? []
