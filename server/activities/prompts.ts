/**
 * Says that a list has new activities. Nearly every change has one, and nobody waits for history as they do for an
 * answer in a chat.
 */
import type { Tell } from '../runtime'
import { defineService } from '../service'

const minPauseMs = 1000

export const promptList = (tell: Tell, id: number): void =>
  tell.viewers('LIST', { id }, { messagetype: 'sync', modelName: 'activities', listIdentifier: id })

/** Prompts at once, and in a burst once a second and after its end. */
export const promptSeldom = defineService(({ own, tell }) => {
  const pauses = new Map<number, { timer: NodeJS.Timeout; hasNews: boolean }>()
  own(() => {
    for (const { timer } of pauses.values()) clearTimeout(timer)
  })

  return function prompt(listId: number): void {
    const running = pauses.get(listId)
    if (running) {
      running.hasNews = true
      return
    }
    const end = () => pauses.delete(listId) && pause.hasNews && prompt(listId)
    const pause = { timer: setTimeout(end, minPauseMs), hasNews: false }
    pauses.set(listId, pause)
    promptList(tell, listId)
  }
})
