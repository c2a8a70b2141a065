/**
 * The file of the build that holds this source, and those that it imports.
 * @param {string} source : how its path ends @param {import('vite').Rolldown.OutputBundle} bundle @returns {string[]}
 */
export function filesWith(source, bundle) {
  const chunk = Object.values(bundle).find(
    file => file.type === 'chunk' && file.moduleIds.some(id => id.endsWith(source)),
  )
  if (chunk?.type !== 'chunk') throw new Error(`${source} is gone, by which the build knows a file that comes early`)
  return [chunk.fileName, ...chunk.imports]
}
