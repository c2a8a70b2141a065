/** Reads files of this device. */

/** Also an HTML element's own kind of blob: whatever the browser can read. */
export const readFileAsText = (file: Blob): Promise<string> => file.text()
export const readFileAsArrayBuffer = (file: Blob): Promise<ArrayBuffer> => file.arrayBuffer()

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
