/** The fonts of notes, by their ids. Records hold the ids. */
export const StickyNoteFonts = {
  arial: { id: 'arial', name: 'Sans', value: 'var(--tav-font)' },
  serif: { id: 'serif', name: 'Serif', value: 'Georgia, "Times New Roman", serif' },
  mono: { id: 'mono', name: 'Mono', value: 'var(--tav-font-mono)' },
  hand: { id: 'hand', name: 'Hand', value: '"Segoe Print", "Bradley Hand", "Comic Neue", "Comic Sans MS", cursive' },
} as const
export type NoteFont = (typeof StickyNoteFonts)[keyof typeof StickyNoteFonts]

export const fontOf = (id: unknown): NoteFont =>
  Object.values(StickyNoteFonts).find(font => font.id === id) ?? StickyNoteFonts.arial
