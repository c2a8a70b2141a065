/** The keys that end a title on a map, and the titles that are typed before their nodes are there. */
import { type Scope, tavrikIsOnMobile } from '#client/core'
import { type EarlyTyping, holdTypingFor, typingFor, whenComposed } from '#client/ui'

export type EndKey = 'Enter' | 'Tab' | 'Escape' | 'Sibling'

export const endKeyOf = ({
  key,
  shiftKey,
  isComposing,
}: Pick<KeyboardEvent, 'key' | 'shiftKey'> & { isComposing?: boolean }): EndKey | undefined => {
  if (isComposing) return undefined
  if (key === 'Enter') return shiftKey ? 'Sibling' : 'Enter'
  return key === 'Escape' || (key === 'Tab' && !shiftKey) ? key : undefined
}

const newNode = 'new node of a map'

export function makeTypingAhead(scope: Scope) {
  const events = scope.service('TavrikGlobalEventService')
  let typing: EarlyTyping | undefined
  let stopAsking = () => {}
  return {
    hold(): void {
      if (tavrikIsOnMobile) return
      typing = holdTypingFor(newNode, '', { endsByKeys: true })
      stopAsking = events.confirmUnsavedChangesBeforeUnload(() => typingFor(newNode) !== undefined)
    },
    /** The next key that ended a title, with what was typed before it. Nothing while people are still typing one. */
    takeKey(): { typed: string; key: EndKey } | undefined {
      const ended = typing?.ended.shift()
      const key = ended && endKeyOf(ended)
      return key && { typed: ended.typed, key }
    },
    /** What has no end yet. From then on keys go where the focus is. */
    async release(): Promise<string> {
      await new Promise<void>(whenComposed)
      stopAsking()
      return typing?.take() ?? ''
    },
  }
}
