import type { StoredFile } from '#contract/files'

/** The file `step` places further, in a circle. Nothing where there is no other, or where the present one does not stand among them. */
export function fileBeside(
  files: readonly StoredFile[],
  present: StoredFile | undefined,
  step: 1 | -1,
): StoredFile | undefined {
  const at = files.findIndex(({ id }) => id === present?.id)
  return at < 0 || files.length < 2 ? undefined : files.at((at + step) % files.length)
}
