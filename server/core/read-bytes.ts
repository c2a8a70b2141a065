/** All that comes. Leaving in the middle ends the connection, which serves whoever sends on and on without telling how much. */
export async function readBytes(
  body: AsyncIterable<Uint8Array> | null,
  maxBytes: number,
  makeTooLongError: () => Error,
): Promise<Buffer> {
  const pieces: Uint8Array[] = []
  let length = 0
  for await (const piece of body ?? []) {
    length += piece.length
    if (length > maxBytes) throw makeTooLongError()
    pieces.push(piece)
  }
  return Buffer.concat(pieces)
}
