import { component, tavrikIsOnMobile, text } from '#client/core'
import { Button } from '../button/button'
import { changeByTouch } from '../touch/changed-by-touch'

interface RemoveButtonProps {
  label: string
  /** What goes. */
  name?: string | null | undefined
  onPress: () => unknown
}

/** Beside a part of an entry. One tap of a thumb takes it off, and the notice of that brings it back. */
export const RemoveButton = component<RemoveButtonProps>(
  'tavrikUiRemoveButton',
  ({ label$, name$, onPress }, scope) =>
    () => {
      const name = name$.getValue()
      const remove = () =>
        void (tavrikIsOnMobile
          ? changeByTouch(scope, onPress, name ? text('UI.REMOVED', { name }) : undefined)
          : onPress())
      return <Button kind="quiet" size="s" icon="x" label={label$.getValue()} onPress={remove} />
    },
)
