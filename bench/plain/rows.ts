/** Rows of texts as a page has them that was written by hand: all of them are there, and the browser scrolls. */
interface PlainRow {
  height: number
  texts: string[]
}

const escaped = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
const style = `
  body { margin: 0; font: 13px sans-serif }
  main { height: 100vh; overflow: auto }
  section { display: flex; align-items: center; border-bottom: 1px solid #eee; box-sizing: border-box }
  section > div { flex: none; width: 170px; padding: 0 10px; box-sizing: border-box; overflow: hidden; text-overflow: ellipsis; white-space: nowrap }
`

export const pageOfRows = (rows: readonly PlainRow[]): string =>
  `<!doctype html><style>${style}</style><main>${rows
    .map(
      ({ height, texts }) =>
        `<section style="height: ${height}px">${texts.map(text => `<div>${escaped(text)}</div>`).join('')}</section>`,
    )
    .join('')}</main>`
