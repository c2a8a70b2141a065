import { component, copyToClipboardWithToast, peek, text } from '#client/core'
import { Button } from '../button/button'
import { Input } from '../input/input'

/** A text that people take elsewhere, such as an address, with the button that copies it. */
export const CopiedInput = component<{ value: string }>('tavrikUiCopiedInput', ({ value$ }, scope) => () => (
  <Input value={value$.getValue()} attributes={{ readOnly: true }}>
    <Button
      size="s"
      icon="copy"
      onPress={() => void copyToClipboardWithToast(peek(value$), scope.service('ToastService'))}
    >
      {text('BUTTONS.COPY')}
    </Button>
  </Input>
))
