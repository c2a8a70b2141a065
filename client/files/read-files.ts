/** Reads files of this device. */

/** Spreadsheets and editors still write files that are no Unicode: those are read with the letters of western Europe. */
export async function readFileAsText(file: Blob): Promise<string> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  const [first, second] = bytes
  let unicode = 'utf-8'
  if (first === 0xff && second === 0xfe) unicode = 'utf-16le'
  if (first === 0xfe && second === 0xff) unicode = 'utf-16be'
  try {
    return new TextDecoder(unicode, { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('windows-1252').decode(bytes)
  }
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
