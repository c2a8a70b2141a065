/**
 * A CSV text whose lines all end alike. Files that were put together from several have mixed line ends, and a parser
 * that settles on one of them takes two rows for one. Without "sep=;" above its rows, by which spreadsheets are told how
 * cells are divided.
 */
export const withEqualLineEnds = (csv: string): string => csv.replace(/\r\n?/g, '\n').replace(/^sep=.\n/i, '')
