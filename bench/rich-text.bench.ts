/** Whether texts keep their words when their type changes, and what a page without rich texts is spared. */
import type { Figure } from './measure'
import { countHeavyFiles } from './rich-text/heavy-files'
import { countKeptWords } from './rich-text/kept-words'

export default async function richText([detail]: string[]): Promise<Figure[]> {
  return [await countKeptWords(detail === 'each'), await countHeavyFiles()]
}
