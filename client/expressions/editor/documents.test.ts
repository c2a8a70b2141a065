import { expect, test } from 'vitest'
import {
  buildAddNumbersExpression,
  buildConstantExpression,
  buildCountEntryReferencesExpression,
  buildDivideNumbersExpression,
  buildExponentiateNumberExpression,
  buildMultiplyNumbersExpression,
  buildNumberElementValueExpression,
  buildSubtractNumbersExpression,
  buildTemplateExpression,
} from '#shared/expressions/build'
import { evaluateValue, type FormulaData } from '#shared/expressions/evaluate'
import type { ExpressionNode } from '#shared/expressions/nodes'
import { decimalFormats } from '#shared/formats/numbers'
import { makeRandom } from '#shared/utils/random'
import { createExpressionNode, documentOf, type EditorNode, paragraphOf, textNode, walk } from './editor-document'
import { convertDocumentToNumberExpression, convertNumberExpressionToDocument } from './number-document'
import { convertDocumentToTemplateExpression, convertTemplateExpressionToDocument } from './template-document'

const { DECIMAL_POINT, DECIMAL_COMMA } = decimalFormats
const chip = buildCountEntryReferencesExpression()

/** "#" stands for a chip. */
const typed = (text: string): EditorNode =>
  documentOf([
    paragraphOf(
      text
        .split(/(#)/)
        .filter(Boolean)
        .map(piece => (piece === '#' ? createExpressionNode(chip) : textNode(piece))),
    ),
  ])
const shown = (document: EditorNode): string =>
  [...walk(document)].map(({ text, attrs }) => text ?? (attrs ? '#' : '')).join('')
const noData: FormulaData = {
  fields: () => undefined,
  entries: () => undefined,
  matching: () => () => true,
  decimalFormat: DECIMAL_POINT,
}
const compute = (number: ExpressionNode | null) =>
  evaluateValue(buildNumberElementValueExpression({ number }), noData).number

/** What is typed, what it says when it is opened again, and what it gives. A chip counts as 0. */
test.each([
  ['1 + 2 + 3', '1 + 2 + 3', 6],
  ['1 - 2 - 3', '(1 - 2) - 3', -4],
  ['2 * 3 / 4', '(2 * 3) / 4', 1.5],
  ['2(3 + 4)', '2 * (3 + 4)', 14],
  ['(1 + 2)3', '(1 + 2) * 3', 9],
  ['2(3 + #)^2', '2 * ((3 + #)^2)', 18],
  ['-2^2', '-1 * (2^2)', -4],
  ['(-2)^2', '(-2)^2', 4],
  ['2^-1', '2^-1', 0.5],
  ['2^3^2', '2^(3^2)', 512],
  ['--5', '5', 5],
  ['.5 + 5.', '0.5 + 5', 5.5],
  ['0.0000001 * 1000000000000000000000000', '0.0000001 * 1000000000000000000000000', 1e17],
  ['5 - -#', '5 - (-1 * #)', 5],
  ['（１．５ ＋ #） ＊ ２', '(1.5 + #) * 2', 3],
  ['# ー ３', '# - 3', -3],
  ['= # + 3', '# + 3', 3],
  ['  ', '', null],
])('%s', (text, again, value) => {
  const read = (document: EditorNode) => {
    const result = convertDocumentToNumberExpression(document, DECIMAL_POINT)
    return 'problem' in result ? result.problem.name : result.expression
  }
  const expression = read(typed(text)) as ExpressionNode | null
  const opened = convertNumberExpressionToDocument(expression, DECIMAL_POINT)
  expect(shown(opened)).toBe(again)
  expect([compute(expression), compute(read(opened) as ExpressionNode | null)]).toEqual([value, value])
})

test.each([
  ['1 +', 'unexpectedEnd'],
  ['* 2', 'unexpectedEnd'],
  ['(1 + 2', 'missingBracket'],
  ['1 % 2', 'unexpectedCharacter'],
  ['1 + 2)', 'unexpectedCharacter'],
  ['1,5', 'unexpectedCharacter'],
  ['1 2', 'missingOperator'],
  ['(# #)', 'missingOperator'],
  ['('.repeat(100_000), 'tooLong'],
  ['-'.repeat(1000), 'tooLong'],
])('no formula: %.20s', (text, name) => {
  expect(convertDocumentToNumberExpression(typed(text), DECIMAL_POINT)).toMatchObject({ problem: { name } })
})

test('decimals are written as the user writes them', () => {
  const result = convertDocumentToNumberExpression(typed('1,5 + ,5'), DECIMAL_COMMA)
  const expression = 'problem' in result ? null : result.expression
  expect(compute(expression)).toBe(2)
  expect(shown(convertNumberExpressionToDocument(expression, DECIMAL_COMMA))).toBe('1,5 + 0,5')
})

test('any tree gives the same number after it was opened and typed into', () => {
  const random = makeRandom(27)
  const pick = (count: number) => Math.floor(random.next() * count)
  const grow = (depth: number): ExpressionNode => {
    const next = () => grow(depth - 1)
    if (depth === 0) return buildConstantExpression((pick(41) - 20) / (pick(2) ? 1 : 4))
    return [
      () => buildAddNumbersExpression({ addends: [next(), next(), next()] }),
      () => buildSubtractNumbersExpression({ minuend: next(), subtrahend: next() }),
      () => buildMultiplyNumbersExpression({ factors: [next(), next()] }),
      () => buildDivideNumbersExpression({ dividend: next(), divisor: next() }),
      () => buildExponentiateNumberExpression({ base: next(), exponent: buildConstantExpression(pick(4) - 1) }),
    ][pick(5)]?.() as ExpressionNode
  }
  for (let round = 0; round < 300; round++) {
    const tree = grow(pick(4))
    const result = convertDocumentToNumberExpression(
      convertNumberExpressionToDocument(tree, DECIMAL_POINT),
      DECIMAL_POINT,
    )
    // Sums are rounded by their largest addend, and brackets that say nothing go.
    const [before, after] = [tree, 'expression' in result && result.expression].map(
      each => each && Number(Number(compute(each)).toPrecision(12)),
    )
    expect(after, JSON.stringify(tree)).toBe(before)
  }
})

test('a text keeps its lines and chips, and begins with its first word', () => {
  const text = buildConstantExpression
  const again = (...values: ExpressionNode[]) =>
    convertDocumentToTemplateExpression(convertTemplateExpressionToDocument(buildTemplateExpression(values))).values
  expect(again(text('a\n\nb'))).toEqual([text('a\n\nb')])
  expect(again(text('\n\na'))).toEqual([text('a')])
  expect(again(text('a'), chip, chip, text(5))).toEqual([text('a'), chip, chip, text('5')])
  expect(again()).toEqual([])
  // From the clipboard may come a chip that nobody can read.
  const unreadable = documentOf([paragraphOf([{ type: 'template-placeholder', attrs: { model: null } }])])
  expect(convertDocumentToTemplateExpression(unreadable).values).toEqual([])
})
