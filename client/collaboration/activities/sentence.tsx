import type { ComponentChildren } from 'preact'
import type { SentencePiece } from '#shared/activities/sentences'

interface SentenceProps {
  pieces: readonly SentencePiece[]
  /** How a value is drawn, by its name. All others are plain words. */
  draw?: Readonly<Record<string, (text: string) => ComponentChildren>>
}

/** What people typed stands in it as text, and in its own direction. */
export const Sentence = ({ pieces, draw = {} }: SentenceProps) => (
  <>
    {pieces.map(({ text, name }, index) => {
      if (!name) return text
      return <bdi key={index}>{draw[name]?.(text) ?? text}</bdi>
    })}
  </>
)

export const strong = (text: string) => <b>{text}</b>
