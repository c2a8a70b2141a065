// Finds where the client turns a failure into an empty answer, or only writes it to the console: "not known" is then shown
// as "nothing". What a screen needs is asked for through `load` and its siblings, what is to happen later through
// `keepTrying`, and what somebody has pressed through `carryOut`.
import { readdirSync, readFileSync } from 'node:fs'
import { posix } from 'node:path'
import { parseSync } from 'vite'
import { harmless } from './harmless-failures.mjs'

const isForTests = (/** @type {string} */ file) =>
  /\.(test|cases|sample|bench)\.tsx?$|(^|\/)(testing|fakes)\b|^client\/(catalogue|core\/loading)\//.test(file)

/** @returns {string[]} */
export function lostFailureFaults() {
  const unused = new Set(Object.values(harmless).flat())
  const files = readdirSync('client', { recursive: true })
    .map(name => posix.join('client', String(name).replaceAll('\\', '/')))
    .filter(file => /\.tsx?$/.test(file) && !file.endsWith('.d.ts') && !isForTests(file))
  const faults = files.flatMap(file => {
    const code = readFileSync(file, 'utf8')
    if (!/\bcatch\b|console\./.test(code)) return []
    return findLostFailures(file, code).flatMap(({ name, line }) =>
      unused.delete(`${file}: ${name}`) || isListed(`${file}: ${name}`)
        ? []
        : `${file}(${line}): a failure of ${name} is lost. Ask through load, keepTrying or carryOut, or say in lint/harmless-failures.mjs why it harms nobody`,
    )
  })
  return [...faults, ...[...unused].map(place => `lint/harmless-failures.mjs: ${place} needs no exception any more`)]
}
const listed = new Set(Object.values(harmless).flat())
const isListed = (/** @type {string} */ place) => listed.has(place)

/** @param {string} file @param {string} code @returns {{ name: string, line: number }[]} */
export function findLostFailures(file, code) {
  const { program } = parseSync(file, code)
  /** @type {{ name: string, line: number }[]} */
  const found = []
  const lineAt = (/** @type {number} */ offset) => code.slice(0, offset).split('\n').length
  /** @param {any} node @param {string} around : the function that it stands in */
  function visit(node, around) {
    if (!node || typeof node !== 'object') return
    if (Array.isArray(node)) return node.forEach(each => void visit(each, around))
    const inner = node.id?.name ?? (node.type === 'Property' && node.key?.name) ?? ''
    const name = typeof inner === 'string' && inner ? inner : around
    if (node.type === 'CallExpression' && node.callee.type === 'MemberExpression') {
      const { property, object } = node.callee
      const handler = property.name === 'catch' ? node.arguments[0] : property.name === 'then' && node.arguments[1]
      if (handler && isLosing(handler)) found.push({ name: nameOf(object) || name, line: lineAt(property.start) })
    }
    // What can't be read or parsed at once has no later: that is an answer.
    if (node.type === 'TryStatement' && node.handler && isLosingBody(node.handler.body) && awaits(node.block))
      found.push({ name, line: lineAt(node.handler.start) })
    for (const [key, value] of Object.entries(node)) if (key !== 'parent') visit(value, name)
  }
  visit(program, 'the file')
  return found
}

/** @param {any} node @returns {boolean} */
const awaits = node =>
  typeof node === 'object' &&
  node !== null &&
  (node.type === 'AwaitExpression' ||
    (!/Function/.test(node.type) && Object.entries(node).some(([key, value]) => key !== 'parent' && awaits(value))))

/** What was asked: the last name before `.catch`. @param {any} node @returns {string} */
function nameOf(node) {
  if (node.type === 'CallExpression') {
    const { callee } = node
    const isStep =
      callee.type === 'MemberExpression' && ['then', 'catch', 'finally', 'open'].includes(callee.property.name)
    return isStep ? nameOf(callee.object) : nameOf(callee)
  }
  if (node.type === 'MemberExpression') return node.property.name ?? ''
  return node.type === 'Identifier' ? node.name : ''
}

const isConsole = (/** @type {any} */ node) => node?.type === 'MemberExpression' && node.object.name === 'console'

/** @param {any} handler @returns {boolean} */
function isLosing(handler) {
  if (isConsole(handler)) return true
  if (handler.type !== 'ArrowFunctionExpression') return false
  return handler.body.type === 'BlockStatement' ? isLosingBody(handler.body) : isNothing(handler.body)
}

/** @param {any} block @returns {boolean} */
const isLosingBody = block =>
  block.body.every(
    (/** @type {any} */ step) =>
      (step.type === 'ExpressionStatement' && isNothing(step.expression)) ||
      (step.type === 'ReturnStatement' && (!step.argument || isNothing(step.argument))),
  )

/** @param {any} node @returns {boolean} */
function isNothing(node) {
  if (node.type === 'ParenthesizedExpression' || node.type === 'TSAsExpression') return isNothing(node.expression)
  if (node.type === 'UnaryExpression') return node.operator === 'void' && isNothing(node.argument)
  if (node.type === 'CallExpression') return isConsole(node.callee)
  if (node.type === 'Literal') return !node.value
  if (node.type === 'Identifier') return node.name === 'undefined'
  if (node.type === 'ArrayExpression') return node.elements.every(isNothing)
  if (node.type === 'ObjectExpression')
    return node.properties.every((/** @type {any} */ each) => each.value && isNothing(each.value))
  return false
}
