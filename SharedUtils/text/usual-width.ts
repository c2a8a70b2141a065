import { toHalfWidth } from './half-width'

/** "中村　陽菜" as "中村 陽菜", with the space of every keyboard, and the "ﾏﾙﾔ" of Japanese banks as "マルヤ". */
export const toUsualWidth = (text: string): string =>
  toHalfWidth(text).replace(/[｡-ﾟ]+/g, kana => kana.normalize('NFKC'))
