/** Reads files of this device. */
import { maxBy } from 'es-toolkit'
import { getLanguage } from '#client/core'

/**
 * What spreadsheets of other languages still write. Letters in a row tell that a file was read rightly: read so, one from
 * western Europe has a wrong one here and there. Japanese and Russian words come about in no other way.
 * `currency`: the sign that has the place of the backslash there.
 */
const encodings = [
  { encoding: 'shift_jis', letters: /[ぁ-んァ-ヶ]{2}/, currency: '¥' },
  // Banks write names in narrow letters. Elsewhere these can be Russian ones.
  { encoding: 'shift_jis', language: 'ja', letters: /[ｦ-ﾟ]{2}|\p{Script=Han}{2}/u, currency: '¥' },
  { encoding: 'big5', language: 'zh', letters: /\p{Script=Han}{2}/u },
  { encoding: 'gb18030', language: 'zh', letters: /\p{Script=Han}{2}/u },
  { encoding: 'euc-kr', language: 'ko', letters: /\p{Script=Hangul}{2}/u, currency: '₩' },
]
const russian = { encoding: 'windows-1251', letters: /\p{Script=Cyrillic}{3}/u }

/**
 * Whoever doesn't read such a language can still get a file from there. Its texts consist nearly all of common letters, whose
 * first byte lies between these; Russian words and accents seldom do.
 */
const encodingsFromAfar = [
  { encoding: 'euc-kr', from: 0xb0, to: 0xc8 },
  { encoding: 'big5', from: 0xa4, to: 0xc6 },
  { encoding: 'gb18030', from: 0xb0, to: 0xd7 },
]
const eastAsianWords = /[\p{Script=Han}\p{Script=Hangul}]{2}/u

function countLetters(bytes: Uint8Array, isMeant: (first: number) => boolean): number {
  let count = 0
  for (let place = 0; place < bytes.length; place++) {
    const first = bytes[place] as number
    if (first < 0x80) continue
    if (isMeant(first)) count++
    place++
  }
  return count
}
function findFromAfar(bytes: Uint8Array<ArrayBuffer>): string | undefined {
  // What comes before these are marks, as between sentences.
  const all = countLetters(bytes, first => first >= 0xa4)
  const found = encodingsFromAfar.flatMap(({ encoding, from, to }) => {
    const share = countLetters(bytes, first => from <= first && first <= to) / all
    const read = share > 0.85 ? decode(bytes, encoding) : undefined
    return read && eastAsianWords.test(read) ? { read, share } : []
  })
  return maxBy(found, ({ share }) => share)?.read
}

const centralLanguages = ['cs', 'hr', 'hu', 'pl', 'ro', 'sk', 'sl']
const centralZones = ['Belgrade', 'Bratislava', 'Bucharest', 'Budapest', 'Ljubljana', 'Prague', 'Warsaw', 'Zagreb']
/**
 * There, German letters are the same ones. Elsewhere a text from there shows in "Pøíbram" beside "hutì", and in "z³oty": no
 * western language has both of these letters, or a figure inside a word.
 */
function isFromCentralEurope(readAsWestern: string): boolean {
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
  return (
    navigator.languages.some(locale => centralLanguages.includes(locale.slice(0, 2))) ||
    centralZones.some(zone => timeZone === `Europe/${zone}`) ||
    (/[øØ]/.test(readAsWestern) && /[ìè]/.test(readAsWestern)) ||
    /\p{L}[³¹¿¾]\p{L}/u.test(readAsWestern)
  )
}

function decode(bytes: Uint8Array<ArrayBuffer>, encoding: string): string | undefined {
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes)
  } catch {
    return undefined
  }
}

/** What is no Unicode has the letters of a language that this person reads, or those of western Europe. */
export async function readFileAsText(file: Blob): Promise<string> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  const [first, second] = bytes
  let unicode = 'utf-8'
  if (first === 0xff && second === 0xfe) unicode = 'utf-16le'
  if (first === 0xfe && second === 0xff) unicode = 'utf-16be'
  const written = decode(bytes, unicode)
  if (written !== undefined) return written
  const languages = [getLanguage(), ...navigator.languages.map(locale => locale.slice(0, 2))]
  for (const { encoding, language, letters, currency } of encodings) {
    const read = !language || languages.includes(language) ? decode(bytes, encoding) : undefined
    if (read && letters.test(read)) return currency ? read.replace(/\\(?=\d)/g, currency) : read
  }
  const fromAfar = languages.includes('ru') ? undefined : findFromAfar(bytes)
  if (fromAfar) return fromAfar
  const read = decode(bytes, russian.encoding)
  if (read && russian.letters.test(read)) return read
  const western = new TextDecoder('windows-1252').decode(bytes)
  return isFromCentralEurope(western) ? new TextDecoder('windows-1250').decode(bytes) : western
}

export const readFileAsDataURL = (file: Blob): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onloadend = () => (reader.error ? reject(reader.error) : resolve(reader.result as string))
    reader.readAsDataURL(file)
  })

export const readFileAsBase64 = async (file: Blob): Promise<string> =>
  (await readFileAsDataURL(file)).replace(/^data:[^;]*;base64,/, '')

export const getFileFromBlob = ({ blob, name }: { blob: Blob; name: string }): File =>
  new File([blob], name, { type: blob.type })

export function dataURItoBlob(address: string): Blob {
  const [head = '', content = ''] = address.split(',')
  const bytes = Uint8Array.from(atob(content), character => character.charCodeAt(0))
  return new Blob([bytes], { type: head.slice(head.indexOf(':') + 1).split(';')[0] })
}
