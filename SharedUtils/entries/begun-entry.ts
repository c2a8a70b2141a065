import type { NewEntry } from '#contract/entries'

/** Rules take it for created once it has a title, or another value. */
export interface BegunEntry extends Pick<NewEntry, 'uuid'> {
  /** Whoever made it types that next. */
  awaitsTitle?: boolean
}
