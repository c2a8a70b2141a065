export { type Autofocus, autofocused, whenComposed } from './autofocus'
export { DecimalFormatContext } from './decimal-format'
export { DynamicInput } from './dynamic-input'
export {
  asPasted,
  type EarlyTyping,
  type EndedText,
  holdKeysOf,
  holdTypingFor,
  holdTypingForNextDialog,
  holdTypingForNextField,
  holdTypingForNextMenu,
  insert as insertTyped,
  isArrow,
  isLetter,
  isNextDialogRefused,
  markOf as markOfPasted,
  offerTypingBehind,
  openByTyping,
  type PressedKey,
  plain as plainTyped,
  renewLateKeys,
  typedInVain,
  typedUnheard,
  typeKeys,
  typingFor,
} from './early-typing'
export { growsWithText } from './grows-with-text'
export { Input, SearchField } from './input'
export { linesBehind } from './lines-behind'
export { decimalFormatOf, NumberInput, writeNumber } from './number-input'
export { PasswordInput } from './password-input'
export { Select, type SelectOption } from './select'
export { SignKey } from './sign-key'
