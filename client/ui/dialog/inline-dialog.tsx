import { component, device, directive } from '#client/core'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import type { Dialog } from './dialog'

interface InlineDialogProps {
  dialog: () => Dialog<unknown> | Promise<Dialog<unknown>>
  /** For other dialogs that join it as its pages. */
  containerKey?: string
  onToggle?: (state: { isOpen: boolean }) => void
}

/**
 * A dialog that is a screen, or a part of one: it opens in this place and goes with it. Phones show it in front, as any
 * other.
 */
export const InlineDialog = component<InlineDialogProps>(
  'tavrikUiInlineDialogContainer',
  ({ dialog, containerKey$, onToggle }, scope) => {
    const opens = directive((inlineContainer: HTMLElement) => {
      const open = async () => {
        const opened = await dialog()
        if (scope.isEnded) return
        scope.own(() => void opened.cancel(reasonsToCloseDialog.inlineContainerDestroyed))
        const mode = device.isPhone ? 'modal' : 'inline'
        void opened.open({ mode, inlineContainer, containerKey: containerKey$.getValue(), onToggle })
      }
      void open()
      return undefined
    })
    return () => <div class="tavrik-ui-inline-dialog-container" ref={opens} />
  },
)
