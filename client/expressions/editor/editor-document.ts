/** The text of an editor as plain data: paragraphs of words and chips. */
import type { ExpressionNode } from '#shared/expressions/nodes'

export interface EditorNode {
  type?: string
  text?: string
  attrs?: Record<string, unknown>
  content?: EditorNode[]
}

export const placeholderType = 'template-placeholder'

export const textNode = (text: string): EditorNode => ({ type: 'text', text })
export const createExpressionNode = (expression: ExpressionNode): EditorNode => ({
  type: placeholderType,
  attrs: { model: expression },
})
export const paragraphOf = (content: EditorNode[]): EditorNode => ({
  type: 'paragraph',
  ...(content.length > 0 && { content }),
})
export const documentOf = (content: EditorNode[]): EditorNode => ({ type: 'doc', content })

/** Paragraphs before what stands in them. */
export function* walk(node: EditorNode): Generator<EditorNode> {
  yield node
  for (const inner of node.content ?? []) yield* walk(inner)
}
