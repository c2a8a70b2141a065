import { toUsualWidth } from './usual-width'

/**
 * Equal for names that people take for one: whatever their case, the blanks around and within them, how wide their letters
 * are, and how a machine writes accents.
 */
export const foldName = (name: string): string =>
  toUsualWidth(name.normalize()).trim().replace(/\s+/g, ' ').toLowerCase()
