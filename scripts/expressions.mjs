// Finds regular expressions whose time grows faster than their text: in a cell of 40,000 blanks one of them kept the
// server busy for half a minute. Looks at what the server runs, also at what is put together when a module loads.
import { mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { join, posix } from 'node:path'
import { check } from 'recheck'
import { parseSync, runnerImport, Visitor } from 'vite'
import { root } from './prepare.mjs'

/** @typedef {{ file: string, line: number, source: string, flags: string }} Expression */

const folders = ['SharedUtils', 'sdk', 'server']
/** On the line of an expression or above it: what keeps its text short. */
const bounded = /\/\/ Bounded: \S|\* Bounded: \S/
/** Counted in letters read, not in time: so a busy machine finds the same. */
const effort = {
  incubationTimeout: null,
  attackTimeout: null,
  attackLimit: 20_000_000,
  maxAttackStringSize: 30_000,
  timeout: 180_000,
}
const cacheFolder = join(root, 'node_modules/.cache/tavrik')
const cacheFile = join(cacheFolder, 'expressions.json')

/** Each fault on a line. @returns {Promise<string[]>} */
export async function expressionFaults() {
  const texts = new Map(
    folders
      .flatMap(folder => readdirSync(join(root, folder), { recursive: true }).map(name => `${folder}/${name}`))
      .map(file => file.replaceAll('\\', '/'))
      .filter(file => /\.tsx?$/.test(file) && !/\.(test|cases)\.tsx?$|(^|\/)(testing|fakes)\b/.test(file))
      .map(file => [file, readFileSync(join(root, file), 'utf8')]),
  )
  const found = [...[...texts].flatMap(([file, text]) => findLiterals(file, text)), ...(await findComposed(texts))]
  const lines = new Map([...texts].map(([file, text]) => [file, text.split('\n')]))
  const isBounded = (/** @type {Expression} */ { file, line }) =>
    lines
      .get(file)
      ?.slice(Math.max(0, line - 3), line)
      .some(each => bounded.test(each))
  const growing = await findGrowing(found.filter(each => !isBounded(each)))
  return growing.map(
    ({ file, line, source }) =>
      `${file}:${line} /${source.slice(0, 60)}/ takes ever more time for each letter: write it otherwise, or say above it what keeps its text short, as "Bounded: …"`,
  )
}

/** @param {string} file @param {string} text @returns {Expression[]} */
function findLiterals(file, text) {
  /** @type {Expression[]} */
  const found = []
  const { program } = parseSync(file, text)
  const lineAt = (/** @type {number} */ place) => text.slice(0, place).split('\n').length
  new Visitor({
    Literal(node) {
      if ('regex' in node)
        found.push({ file, line: lineAt(node.start), source: node.regex.pattern, flags: node.regex.flags })
    },
  }).visit(program)
  return found
}

/** What modules put together as they load. @param {Map<string, string>} texts @returns {Promise<Expression[]>} */
async function findComposed(texts) {
  /** @type {Expression[]} */
  const found = []
  const start = 'new RegExp('
  const files = [...texts.keys()].filter(file => file.startsWith('SharedUtils') && texts.get(file)?.includes(start))
  const entry = 'virtual:expressions'
  Object.assign(globalThis, {
    /** @param {string} file @param {number} line */
    noteExpressions: (file, line) =>
      class extends RegExp {
        /** @param {string | RegExp} pattern @param {string} [flags] */
        constructor(pattern, flags) {
          super(pattern, flags)
          found.push({ file, line, source: this.source, flags: this.flags })
        }
      },
  })
  await runnerImport(entry, {
    root,
    configFile: false,
    logLevel: 'error',
    plugins: [
      {
        name: 'expressions',
        enforce: 'pre',
        resolveId: id => (id === entry ? `\0${entry}` : undefined),
        load: id => (id === `\0${entry}` ? files.map(file => `import '/${file}'`).join('\n') : undefined),
        transform(code, id) {
          const file = posix.relative(root.replaceAll('\\', '/'), id)
          if (!texts.has(file) || !code.includes(start)) return undefined
          const lines = code.split('\n')
          return lines
            .map((line, index) =>
              line.replaceAll(start, `new (noteExpressions(${JSON.stringify(file)}, ${index + 1}))(`),
            )
            .join('\n')
        },
      },
    ],
  })
  return found
}

/** @param {Expression[]} expressions */
async function findGrowing(expressions) {
  const known = readCache()
  const keyOf = (/** @type {Expression} */ { source, flags }) => `/${source}/${flags}`
  const unknown = [...new Map(expressions.map(each => [keyOf(each), each]))].filter(([key]) => !(key in known))
  const queue = [...unknown]
  const work = async () => {
    for (let next = queue.pop(); next; next = queue.pop()) {
      const [key, { source, flags }] = next
      const { status } = await check(source, flags, effort)
      known[key] = status
    }
  }
  await Promise.all(Array.from({ length: Math.max(1, availableParallelism() / 2) }, work))
  if (unknown.length)
    writeCache(Object.fromEntries(expressions.map(each => [keyOf(each), known[keyOf(each)] ?? 'unknown'])))
  return expressions.filter(each => known[keyOf(each)] !== 'safe')
}

/** What was found out about each. Looking at all takes half a minute. @returns {Record<string, string>} */
function readCache() {
  try {
    return JSON.parse(readFileSync(cacheFile, 'utf8'))
  } catch {
    return {}
  }
}
/** @param {Record<string, string>} known */
function writeCache(known) {
  mkdirSync(cacheFolder, { recursive: true })
  // Whole at once: other checks may run, and copies of this folder share its files.
  const file = `${cacheFile}.${process.pid}`
  writeFileSync(file, JSON.stringify(known))
  renameSync(file, cacheFile)
}
