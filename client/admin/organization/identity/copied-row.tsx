import { component, copyToClipboardWithToast, text } from '#client/core'
import { Button, ListRow } from '#client/ui'

/** A value that people carry to another site. */
export const CopiedRow = component<{ title: string; value: string }>(
  'tavrikCopiedRow',
  ({ title$, value$ }, scope) =>
    () => (
      <ListRow
        title={title$.getValue()}
        subTitle={<span class="tavrik-identity__value">{value$.getValue()}</span>}
        actions={
          <Button
            size="s"
            label={text('IDENTITY.COPY', { name: title$.getValue() })}
            onPress={() => void copyToClipboardWithToast(value$.getValue(), scope.service('ToastService'))}
          >
            {text('ADMINISTRATION.COPY')}
          </Button>
        }
      />
    ),
)
