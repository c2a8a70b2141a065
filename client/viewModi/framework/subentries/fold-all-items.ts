import { text } from '#client/core'
import type { MenuItem } from '#client/ui'

/** For the menu of every view in which branches or groups can be folded. */
export const foldAllItems = (openAll: () => void, closeAll: () => void): MenuItem[] => [
  { title: text('SUBENTRIES.OPEN_ALL'), icon: 'fold-down', onPress: openAll },
  { title: text('SUBENTRIES.CLOSE_ALL'), icon: 'fold-up', onPress: closeAll },
]
