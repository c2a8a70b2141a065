/** "lea.fournier@…" is probably called Lea Fournier. Digits stand there to tell people apart. */
export const guessName = (email: string): string =>
  (email.split('@')[0] ?? '')
    .split(/[\W\d_]+/)
    .filter(Boolean)
    .map(word => word[0]?.toUpperCase() + word.slice(1))
    .join(' ')
