/** A text with values in it: as the template that is stored, and as the document in which people write. */
import { buildConstantExpression, buildTemplateExpression, isExpression } from '#shared/expressions/build'
import { constantOf, type ExpressionNode, isNode } from '#shared/expressions/nodes'
import {
  createExpressionNode,
  documentOf,
  type EditorNode,
  paragraphOf,
  placeholderType,
  textNode,
  walk,
} from './editor-document'

export function convertTemplateExpressionToDocument(template: ExpressionNode | null | undefined): EditorNode {
  if (!isExpression(template, 'template')) return documentOf([])
  const lines: EditorNode[][] = [[]]
  for (const value of template.values as readonly ExpressionNode[]) {
    if (isExpression(value, 'constant')) {
      for (const [index, piece] of String(constantOf(value) ?? '')
        .split('\n')
        .entries()) {
        if (index > 0) lines.push([])
        if (piece) lines.at(-1)?.push(textNode(piece))
      }
    } else {
      lines.at(-1)?.push(createExpressionNode(value))
    }
  }
  return documentOf(lines.map(paragraphOf))
}

/** Each line but the first begins with a line break. What is typed into one piece of text stays one. */
export function convertDocumentToTemplateExpression(document: EditorNode): ExpressionNode {
  const values: ExpressionNode[] = []
  const addText = (text: string) => {
    const last = values.at(-1)
    if (isExpression(last, 'constant')) values[values.length - 1] = buildConstantExpression(`${last.value}${text}`)
    else values.push(buildConstantExpression(text))
  }
  for (const { type, text, attrs } of walk(document)) {
    if (text) addText(text)
    else if (type === 'paragraph' && values.length) addText('\n')
    else if (type === placeholderType && isNode(attrs?.model)) values.push(attrs.model)
  }
  return buildTemplateExpression(values)
}
