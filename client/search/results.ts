import type { ComponentChildren } from 'preact'

/** One line among what was found. All kinds have the same columns: sign, title, where it lies, date. */
export interface Result {
  key: string
  sign?: ComponentChildren
  title: string
  /** Says where the words stand that the title lacks. */
  text?: string
  where?: string
  end?: string
  isMuted?: boolean
  /** More of the same instead of something to open: choosing it leaves no recent search behind. */
  isMore?: boolean
  open(): void
}

export interface Section {
  key: string
  title?: string
  results: readonly Result[]
}
