import type { DialogOptions } from '#client/ui'

/** Both details dialogs bring their own head. */
export const detailsOptions: DialogOptions = {
  size: 'extra-large',
  isForm: false,
  showHeader: false,
  dialogClassNames: ['tavrik-ui-dialog--entry'],
}
