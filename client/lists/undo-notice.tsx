/*
 * Shows the text in `title$` as a toast whose button calls the store's undo. Each new title starts
 * a timer; its end or a press clears the title, which takes the toast away while the status region
 * around it stays in the page.
 */
import { component, type ObservableValue, text } from '#client/core'
import { Button, Icon } from '#client/ui'

/** Long enough to read it and to think twice, in milliseconds. */
const patience = 10_000

/** Says what was just done, and takes it back. */
export const UndoNotice = component<{ title$: ObservableValue<string | undefined> }>('tavrikUndoNotice', ({ title$ }, scope) => {
  const { undo } = scope.service('TavrikStore')
  const close = () => (title$ as ObservableValue<string | undefined>).setValue(undefined)
  let forget = () => {}
  scope.own(
    title$.onChange(title => {
      // Without this the former title's timer would clear the new one: a second title set after 8
      // seconds would go after 2 instead of 10.
      forget()
      if (title) forget = scope.after(patience, close)
    }),
  )
  const takeBack = () => {
    close()
    void undo().catch(() => {})
  }
  return () => (
    <div class="ui-toasts" role="status">
      {title$.getValue() && (
        <div class="ui-toast">
          <Icon name="archive" size="m" />
          <div class="ui-toast__main">
            <div class="ui-toast__title" dir="auto">
              {title$.getValue()}
            </div>
          </div>
          <Button size="s" onPress={takeBack}>
            {text('LIST.UNDO')}
          </Button>
        </div>
      )}
    </div>
  )
})
