/** Three tests in one loop, on records whose fields it knows. */
import type { PlainEntry } from '../entries'

export function filterPlainly(
  entries: readonly PlainEntry[],
  text: string,
  stages: readonly [string, string],
  month: string,
): string[] {
  const found: string[] = []
  for (const { id, title, stage, due } of entries) {
    if ((stage === stages[0] || stage === stages[1]) && due?.startsWith(month) && title.toLowerCase().includes(text))
      found.push(id)
  }
  return found
}
