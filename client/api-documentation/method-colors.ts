/** A method is a coloured word, wherever it stands. */
export const methodColors: Readonly<Record<string, 'blue' | 'green' | 'orange' | 'red'>> = {
  GET: 'blue',
  POST: 'green',
  PUT: 'orange',
  DELETE: 'red',
}
