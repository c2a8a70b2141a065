import { basename, dirname, join } from 'node:path'
import { escapeRegExp } from 'es-toolkit'

/**
 * Where a file that is loaded later lies in one that others need too, the bundler lays a file between that only hands on
 * its names: imports name the file behind it instead. With those between, home comes four rounds to the server later. The
 * bundler leaves them out by itself only where no files need each other.
 * @returns {import('vite').Plugin}
 */
export const skipFacades = () => ({
  name: 'skip-facades',
  applyToEnvironment: ({ name }) => name === 'client',
  generateBundle: {
    // The build has written by then what is to be fetched with each import.
    order: 'post',
    handler(_, bundle) {
      const chunks = Object.values(bundle).filter(file => file.type === 'chunk')
      for (const facade of chunks) {
        const [, names, file] = /^export\{([^}]*)\}from["'`]\.\/([\w.~-]+)["'`];?\s*$/.exec(facade.code) ?? []
        if (!names || !file || facade.isEntry) continue
        const members = names.split(',').map(pair => {
          const [inner, outer = inner] = pair.split(' as ')
          return `${outer}:e.${inner}`
        })
        const name = basename(facade.fileName)
        const imports = new RegExp(`import\\((["'\`])\\./${escapeRegExp(name)}\\1\\)`, 'g')
        for (const chunk of chunks)
          if (chunk.code.includes(name))
            chunk.code = chunk.code
              .replace(imports, `import("./${file}").then(e=>({${members}}))`)
              .replaceAll(facade.fileName, join(dirname(facade.fileName), file))
        if (!chunks.some(({ code }) => code.includes(name))) delete bundle[facade.fileName]
      }
    },
  },
})
