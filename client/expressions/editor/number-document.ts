/**
 * Arithmetic: as the tree that is stored, and as people type it, with values as chips between numbers and operators.
 * Always true: a tree that is written and read again gives the same number.
 */
import {
  buildAddNumbersExpression,
  buildConstantExpression,
  buildDivideNumbersExpression,
  buildExponentiateNumberExpression,
  buildMultiplyNumbersExpression,
  buildSubtractNumbersExpression,
  isExpression,
} from '#shared/expressions/build'
import { type ExpressionNode, isNode } from '#shared/expressions/nodes'
import { type DecimalFormat, decimalFormats } from '#shared/formats/numbers'
import { toHalfWidth } from '#shared/text/half-width'
import {
  createExpressionNode,
  documentOf,
  type EditorNode,
  paragraphOf,
  placeholderType,
  textNode,
  walk,
} from './editor-document'

type Node = ExpressionNode | null | undefined

const pointOf = (format: DecimalFormat) => (format === decimalFormats.DECIMAL_COMMA ? ',' : '.')

/** Without an exponent: "e" is no part of a formula. */
function writePlainly(number: number, format: DecimalFormat): string {
  const [, sign = '', first = '', rest = '', power = '0'] =
    /^(-?)(\d)(?:\.(\d+))?e([+-]\d+)$/.exec(number.toExponential()) ?? []
  const digits = first + rest
  const whole = Number(power) + 1
  if (whole <= 0) return `${sign}0${pointOf(format)}${'0'.repeat(-whole)}${digits}`
  const decimals = digits.slice(whole)
  return sign + digits.slice(0, whole).padEnd(whole, '0') + (decimals && pointOf(format) + decimals)
}

const operators = {
  'add-numbers': { sign: ' + ', operands: node => node.addends as readonly Node[] },
  'subtract-numbers': { sign: ' - ', operands: ({ minuend, subtrahend }) => [minuend, subtrahend] as Node[] },
  'multiply-numbers': { sign: ' * ', operands: node => node.factors as readonly Node[] },
  'divide-numbers': { sign: ' / ', operands: ({ dividend, divisor }) => [dividend, divisor] as Node[] },
  'exponentiate-number': { sign: '^', operands: ({ base, exponent }) => [base, exponent] as Node[] },
} satisfies Record<string, { sign: string; operands(node: ExpressionNode): readonly Node[] }>
type Operator = keyof typeof operators

const isArithmetic = (node: Node): boolean => isNode(node) && Object.hasOwn(operators, node.type)

function joinText(nodes: readonly EditorNode[]): EditorNode[] {
  const joined: EditorNode[] = []
  for (const node of nodes) {
    const last = joined.at(-1)
    if (node.text && last?.text) joined[joined.length - 1] = textNode(last.text + node.text)
    else joined.push(node)
  }
  return joined
}

export function convertNumberExpressionToDocument(expression: Node, format: DecimalFormat): EditorNode {
  function write(node: Node): EditorNode[] {
    if (!node) return []
    if (isExpression(node, 'constant'))
      return typeof node.value === 'number' ? [textNode(writePlainly(node.value, format))] : []
    if (!isArithmetic(node)) return [createExpressionNode(node)]
    const { sign, operands } = operators[node.type as Operator]
    return operands(node)
      .map((operand, index) => {
        const written = write(operand)
        // The power of -2 is not the negative power of 2.
        const isNegativeBase = sign === '^' && index === 0 && written[0]?.text?.startsWith('-')
        const needsBrackets = written.length > 0 && (isArithmetic(operand) || isNegativeBase)
        return needsBrackets ? [textNode('('), ...written, textNode(')')] : written
      })
      .filter(written => written.length > 0)
      .flatMap((written, index) => (index > 0 ? [textNode(sign), ...written] : written))
  }
  return documentOf([paragraphOf(joinText(write(expression)))])
}

type Token =
  | { type: 'delimiter'; value: string }
  | { type: 'number'; value: number }
  | { type: 'expression'; value: ExpressionNode }

export type SyntaxProblem =
  | { name: 'unexpectedCharacter'; character: string }
  | { name: 'missingBracket' | 'unexpectedEnd' | 'missingOperator' | 'tooLong' }

/** Ends the reading, wherever it has got to. Leaves this file as a result only. */
class SyntaxFault extends Error {
  readonly problem: SyntaxProblem
  constructor(problem: SyntaxProblem) {
    super(problem.name)
    this.problem = problem
  }
}

/** The server takes a thousand nodes, with a sign between any two. */
const maxTokens = 2000
const maxDepth = 100

function tokenize(document: EditorNode, format: DecimalFormat): Token[] {
  const tokens: Token[] = []
  const number = format === decimalFormats.DECIMAL_COMMA ? /\d+(?:,\d*)?|,\d+/y : /\d+(?:\.\d*)?|\.\d+/y
  for (const { type, text: written = '', attrs } of walk(document)) {
    // The key of the minus writes "ー" on Japanese keyboards, and texts from elsewhere have "−".
    const signs = toHalfWidth(written).replace(/[ー−]/g, '-')
    // Formulas of spreadsheets begin with "=".
    const text = tokens.length ? signs : signs.replace(/^\s*=/, '')
    if (type === placeholderType && isNode(attrs?.model)) tokens.push({ type: 'expression', value: attrs.model })
    for (let at = 0; at < text.length; ) {
      const character = String.fromCodePoint(text.codePointAt(at) as number)
      number.lastIndex = at
      const digits = number.exec(text)?.[0]
      if (digits) tokens.push({ type: 'number', value: Number(digits.replace(',', '.')) })
      else if ('()+-*/^'.includes(character)) tokens.push({ type: 'delimiter', value: character })
      else if (!' \r\t\n\v\u00a0'.includes(character)) throw new SyntaxFault({ name: 'unexpectedCharacter', character })
      at += (digits ?? character).length
    }
    if (tokens.length > maxTokens) throw new SyntaxFault({ name: 'tooLong' })
  }
  return tokens
}

/** From the loosest binding to the tightest: sum, product, sign, power, operand. */
function parse(tokens: readonly Token[]): ExpressionNode {
  let at = 0
  let depth = 0
  const isNext = (...delimiters: string[]) => {
    const next = tokens[at]
    return next?.type === 'delimiter' && delimiters.includes(next.value)
  }
  const take = (...delimiters: string[]) => (isNext(...delimiters) ? (tokens[at++]?.value as string) : undefined)

  function readSum(): ExpressionNode {
    let left = readProduct()
    for (let sign = take('+', '-'); sign; sign = take('+', '-')) {
      const right = readProduct()
      if (sign === '-') left = buildSubtractNumbersExpression({ minuend: left, subtrahend: right })
      else left = buildAddNumbersExpression({ addends: [...listOf(left, 'add-numbers', 'addends'), right] })
    }
    return left
  }
  function readProduct(): ExpressionNode {
    let left = readSigned()
    for (let sign = take('*', '/'); sign; sign = take('*', '/')) {
      const right = readSigned()
      if (sign === '/') left = buildDivideNumbersExpression({ dividend: left, divisor: right })
      else left = buildMultiplyNumbersExpression({ factors: [...listOf(left, 'multiply-numbers', 'factors'), right] })
    }
    // 2(3 + 4) and (1 + 2)3 are products without a sign.
    if (!isNext('(') && !(isArithmetic(left) && tokens[at]?.type === 'number')) return left
    return buildMultiplyNumbersExpression({ factors: [left, readProduct()] })
  }
  function readSigned(): ExpressionNode {
    const sign = take('-', '+')
    if (!sign) return readPower()
    const term = readDeeper(readSigned)
    if (sign === '+') return term
    if (isExpression(term, 'constant')) return buildConstantExpression(-(term.value as number))
    return buildMultiplyNumbersExpression({ factors: [buildConstantExpression(-1), term] })
  }
  function readPower(): ExpressionNode {
    const base = readOperand()
    return take('^') ? buildExponentiateNumberExpression({ base, exponent: readDeeper(readSigned) }) : base
  }
  function readOperand(): ExpressionNode {
    if (take('(')) {
      const inner = readDeeper(readSum)
      if (take(')')) return inner
      throw new SyntaxFault({ name: at < tokens.length ? 'missingOperator' : 'missingBracket' })
    }
    const next = tokens[at]
    if (!next || next.type === 'delimiter') throw new SyntaxFault({ name: 'unexpectedEnd' })
    at++
    return next.type === 'number' ? buildConstantExpression(next.value) : next.value
  }
  function readDeeper(read: () => ExpressionNode): ExpressionNode {
    if (++depth > maxDepth) throw new SyntaxFault({ name: 'tooLong' })
    const inner = read()
    depth--
    return inner
  }

  const sum = readSum()
  // What is left would be lost without a word.
  if (isNext(')')) throw new SyntaxFault({ name: 'unexpectedCharacter', character: ')' })
  if (at < tokens.length) throw new SyntaxFault({ name: 'missingOperator' })
  return sum
}

/** A run of additions is one node, and so is a run of products. */
const listOf = (left: ExpressionNode, type: 'add-numbers' | 'multiply-numbers', name: string) =>
  left.type === type ? (left[name] as readonly ExpressionNode[]) : [left]

/** Null for a text without anything in it. */
export function convertDocumentToNumberExpression(
  document: EditorNode,
  format: DecimalFormat,
): { expression: ExpressionNode | null } | { problem: SyntaxProblem } {
  try {
    const tokens = tokenize(document, format)
    return { expression: tokens.length ? parse(tokens) : null }
  } catch (error) {
    if (error instanceof SyntaxFault) return { problem: error.problem }
    throw error
  }
}
