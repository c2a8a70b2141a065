import { type Needs, openPostMessagePopup, text } from '#client/core'

type Confirming = Needs<'TavrikConfirmService'>['TavrikConfirmService']
interface GrantWindow {
  url: string
  name: string
  /** The only one from which the token is taken. */
  origin: string
  width?: number
  height?: number
}

/**
 * The window in which another service asks for permission; it answers with a token. Browsers open one only soon after a
 * press: whoever has waited longer is asked for another press, instead of being told of a blocked window.
 */
export async function openGrantWindow(confirming: Confirming, service: string, given: GrantWindow): Promise<unknown> {
  if (navigator.userActivation?.isActive === false) {
    await confirming.confirm({
      title: text('IMPORT.PERMISSION', { service }),
      text: text('IMPORT.PERMISSION_TEXT', { service }),
      okButtonText: text('IMPORT.OPEN_WINDOW'),
    })
  }
  return openPostMessagePopup({ width: 650, height: 550, ...given })
}
