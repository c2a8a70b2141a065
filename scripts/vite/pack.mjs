import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'

/** Where nobody keeps the build, it need not be small. */
const isQuickBuild = process.env.TAVRIK_QUICK_BUILD === '1'
const packers = {
  br: (/** @type {Buffer} */ bytes) =>
    promisify(brotliCompress)(bytes, {
      params: { [constants.BROTLI_PARAM_QUALITY]: isQuickBuild ? 2 : constants.BROTLI_MAX_QUALITY },
    }),
  gz: (/** @type {Buffer} */ bytes) => promisify(gzip)(bytes, { level: isQuickBuild ? 1 : 9 }),
}

/**
 * Lays a file beside itself as browsers like to get it: packing it well takes too long to do it when it is asked for.
 * @param {string} file
 */
export async function layPackedBeside(file) {
  const bytes = await readFile(file)
  await Promise.all(Object.entries(packers).map(async ([end, pack]) => writeFile(`${file}.${end}`, await pack(bytes))))
}

/** See `layPackedBeside`. @returns {import('vite').Plugin} */
export const packed = () => ({
  name: 'packed',
  applyToEnvironment: ({ name }) => name !== 'ssr',
  async writeBundle({ dir = '' }, bundle) {
    // Not the start page: whoever hosts it may edit it.
    const files = Object.keys(bundle).filter(name => /\.(js|css|json|svg)$/.test(name))
    await Promise.all(files.map(name => layPackedBeside(join(dir, name))))
  },
})
