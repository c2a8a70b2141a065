import { spend } from '../utils/effort'
import { toHalfWidth } from './half-width'

/** Each takes about 50 nanoseconds. */
function composeKana(kana: string): string {
  spend(kana.length / 2)
  return kana.normalize('NFKC')
}

/** "中村　陽菜" as "中村 陽菜", with the space of every keyboard, and the "ﾏﾙﾔ" of Japanese banks as "マルヤ". */
export const toUsualWidth = (text: string): string => toHalfWidth(text).replace(/[｡-ﾟ]+/g, composeKana)
