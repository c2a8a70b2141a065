import { type ObservableValue, peek } from '#client/core'
import { takeFollowingLines } from './early-typing'
import { typedSince } from './typing'

/**
 * What somebody types behind the Enter that ended the text of a field, while that text is on its way and the field still has
 * the focus. It belongs to what comes next.
 */
export function linesBehind(text$: ObservableValue<string>) {
  /** The text that is on its way. */
  let sent: string | undefined
  /** Lines that are ended, too; at first those that were typed before the field was there. */
  let ended = ''
  return {
    /** Enter has ended the text. */
    begin(): void {
      sent = peek(text$)
      ended += takeFollowingLines()
    },
    /** It has not arrived, so the next Enter sends it again. */
    stop(): void {
      sent = undefined
    },
    /** Another Enter. False: it ends the text itself. */
    endLine(): boolean {
      if (sent === undefined) return false
      const line = typedSince(sent, peek(text$))
      if (line || ended) ended += `${line}\n`
      text$.setValue(sent)
      return true
    },
    /** It has arrived, and leaves the field to what is typed by now. */
    clear(): void {
      text$.setValue(typedSince(sent ?? '', peek(text$)))
      sent = ''
    },
    take(): string {
      const typed = ended + typedSince(sent ?? '', peek(text$))
      sent = undefined
      ended = ''
      return typed
    },
  }
}
