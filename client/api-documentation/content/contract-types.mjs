/**
 * Reads from the contract's own types what each request answers, as JSON Schema. What is documented can't differ from
 * what compiles.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { API, ObjectFlags, SymbolFlags, TypeFlags } from 'typescript/sync'

/**
 * @typedef {import('./schema').Schema} Schema
 * @typedef {import('typescript/sync').Type} Type
 */

/** Of what isn't named: deeper than that nobody reads it. */
const deepest = 6

/** @param {string} root : the project's folder @returns {import('./schema').ContractTypes} */
export function readContractTypes(root) {
  const folder = join(root, 'SharedUtils', 'contract')
  const files = readdirSync(folder).flatMap(name => (/(?<!\.test)\.ts$/.test(name) ? join(folder, name) : []))
  const api = new API({ cwd: root })
  try {
    const { options } = api.parseConfigFile(join(root, 'tsconfig.json'))
    const program = api.createProgram(files, options)
    const { checker } = program.getProject()
    const define = program.getSourceFile(join(folder, 'define.ts'))
    const requests =
      define &&
      api
        .getSymbol(define)
        ?.getExports()
        .get(/** @type {never} */ ('Requests'))
    if (!requests) throw new Error('The contract has no requests')

    /** @type {Record<string, Schema>} */
    const types = {}
    /** @type {Map<number, string>} */
    const names = new Map()

    /** @param {Type} type @param {number} depth @returns {Schema} */
    function describe(type, depth) {
      const { flags } = type
      if (flags & TypeFlags.AnyOrUnknown) return {}
      if (flags & TypeFlags.VoidLike) return { type: 'null' }
      if (flags & TypeFlags.Null) return { type: 'null' }
      if (type.isLiteralType()) return { const: /** @type {string | number | boolean} */ (type.value) }
      if (flags & TypeFlags.StringLike) return { type: 'string' }
      if (flags & TypeFlags.NumberLike) return { type: 'number' }
      if (flags & TypeFlags.BooleanLike) return { type: 'boolean' }
      if (type.isUnionType()) return describeUnion(type.getTypes(), depth)
      if (!type.isObjectType() && !type.isIntersectionType()) return {}
      if (checker.isTupleType(type)) return { type: 'array' }
      if (checker.isArrayType(type)) {
        const [item] = checker.getTypeArguments(/** @type {never} */ (type))
        return { type: 'array', items: item ? describe(item, depth + 1) : {} }
      }
      const name = nameOf(type)
      if (!name) return depth > deepest ? { type: 'object' } : describeObject(type, depth)
      if (names.get(type.id) !== name) {
        names.set(type.id, name)
        types[name] = {}
        types[name] = describeObject(type, 0)
      }
      return { $ref: `#/definitions/${name}` }
    }

    /** Only a plain name of the contract's: what is made of others by `Pick` and the like shows its members. @param {Type} type */
    function nameOf(type) {
      const alias = type.getAliasSymbol()
      if (alias) return type.getAliasTypeArguments()?.length ? undefined : alias.name
      const symbol = type.getSymbol()
      const isPlain = type.isObjectType() && !(type.objectFlags & ObjectFlags.Mapped)
      return symbol && isPlain && symbol.flags & SymbolFlags.Interface ? symbol.name : undefined
    }

    /** @param {readonly Type[]} members @param {number} depth @returns {Schema} */
    function describeUnion(members, depth) {
      const given = members.filter(({ flags }) => !(flags & TypeFlags.Undefined)).map(each => describe(each, depth))
      const values = given.flatMap(each => (each.const === undefined ? [] : [each.const]))
      const others = given.filter(each => each.const === undefined)
      const isBoolean = values.includes(true) && values.includes(false)
      const left = values.filter(value => !isBoolean || typeof value !== 'boolean')
      /** @type {Schema[]} */
      const all = [
        ...(left.length > 1 ? [{ enum: left }] : left.map(value => ({ const: value }))),
        ...(isBoolean ? [/** @type {Schema} */ ({ type: 'boolean' })] : []),
        ...others,
      ]
      return all.length === 1 && all[0] ? all[0] : { anyOf: all }
    }

    /** @param {Type} type @param {number} depth @returns {Schema} */
    function describeObject(type, depth) {
      const members = checker.getPropertiesOfType(type).filter(({ name }) => !name.startsWith('__'))
      const free = type.getStringIndexType() ?? type.getNumberIndexType()
      const isOptional = new Map(members.map(member => [member.name, Boolean(member.flags & SymbolFlags.Optional)]))
      const properties = members.map(member => [member.name, describe(checker.getTypeOfSymbol(member), depth + 1)])
      const required = members.flatMap(({ name }) => (isOptional.get(name) ? [] : name))
      return {
        type: 'object',
        ...(properties.length > 0 && { properties: Object.fromEntries(properties) }),
        ...(required.length > 0 && { required }),
        ...(free && { additionalProperties: describe(free, depth + 1) }),
      }
    }

    const all = checker.getPropertiesOfType(checker.getDeclaredTypeOfSymbol(checker.getMergedSymbol(requests)))
    // The platform's staff read theirs nowhere but in the contract.
    const described = all
      .filter(({ name }) => !/ admin\//.test(name))
      .map(request => {
        const type = checker.getTypeOfSymbol(request)
        const answer = checker.getTypeOfPropertyOfType(type, 'answer')
        const body = checker.getTypeOfPropertyOfType(type, 'anyBody')
        return [request.name, { answer: answer ? describe(answer, 0) : {}, ...(body && { body: describe(body, 0) }) }]
      })
    return { requests: Object.fromEntries(described), types }
  } finally {
    api.close()
  }
}

const address = 'virtual:contract-types'

/** Gives the documentation what requests answer. @returns {import('vite').Plugin} */
export function contractTypes() {
  let root = ''
  return {
    name: 'contract-types',
    configResolved: config => {
      root = config.root
    },
    resolveId: id => (id === address ? `\0${id}` : undefined),
    load: id =>
      id === `\0${address}`
        ? `export default JSON.parse(${JSON.stringify(JSON.stringify(readContractTypes(root)))})`
        : undefined,
  }
}
