/**
 * Where there is room, what is opened from a list of the administration stands beside the list. Elsewhere it is the next
 * page of the dialog.
 */
import type { ComponentChildren } from 'preact'
import { directive, peek, type Scope, text } from '#client/core'
import { Button, DialogContent, type DialogHandle, type DialogOptions } from '#client/ui'
import { createUUID } from '#shared/utils/random'

/** In pixels of the window: sections, list and pane each need their share. */
const minWidthPx = 1180

export function makePanes(scope: Scope, $dialog: Pick<DialogHandle, 'containerKey' | 'isMaster'>) {
  const { app$ } = scope.service('DimensionsService')
  const dialogs = scope.service('TavrikUiDialogService')
  // Whatever is opened next takes the place of what is there.
  const recyclableAs = `pane ${createUUID()}`
  let pane: HTMLElement | undefined
  const takesPane = directive((element: HTMLElement) => {
    pane = element
    return () => (pane = undefined)
  })
  const getOpen = () => peek(dialogs.openDialogContainers$)
  const findInPane = () => getOpen().find(each => each.recyclableAs === recyclableAs)?.controller
  scope.own(() => {
    const open = findInPane()
    if (open) void open.pages.cancel(open.base)
  })
  // Before the dialog around hears of it, which would go with all that is in it.
  scope.listen<KeyboardEvent>(document, 'keydown', event => {
    const top = event.key === 'Escape' && !event.defaultPrevented ? findInPane()?.pages : undefined
    const front = getOpen().findLast(({ controller }) => controller.isFloating)?.controller
    const page = top && peek(top.topDialog$)
    if (!page || !pane || !front?.element.contains(pane)) return
    event.preventDefault()
    void top.cancel(page)
  })

  return {
    /** For `createDialog`. */
    beside: (): DialogOptions =>
      pane && peek(app$).width >= minWidthPx
        ? { mode: 'inline', inlineContainer: pane, recyclableAs }
        : { containerKey: $dialog.containerKey },
    draw: (list: ComponentChildren) => (
      <div class="tavrik-administration__panes">
        <DialogContent>{list}</DialogContent>
        <div class="tavrik-administration__pane" ref={takesPane} />
      </div>
    ),
  }
}

/** For the head of a page that may stand in a pane: there nothing else closes it. */
export const closeInPane = ({ mode, cancel }: Pick<DialogHandle, 'mode' | 'cancel'>) =>
  mode === 'inline' ? (
    <Button kind="quiet" icon="x" label={text('UI.DIALOG.CLOSE')} onPress={() => void cancel()} />
  ) : undefined
