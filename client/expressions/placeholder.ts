/**
 * How chips look, and what a host of the editors gives them. A formula and an automation know different data; the
 * editors know neither, and ask their host.
 */
import type { Observable } from '#client/core'
import type { Dialog } from '#client/ui'
import type { ExpressionNode } from '#shared/expressions/nodes'

/** What a chip shows for its node. */
export interface ExpressionPlaceholder {
  title: string
  /** Class names, such as "ti ti-number". */
  icon: string
  /** The node that it stands for. Without one the chip is invalid: it can be deleted, and nothing else. */
  expression?: ExpressionNode
  /** For a node with settings of its own. The result takes its place. */
  getEditDialog?: (given: { expression: ExpressionNode }) => Dialog<ExpressionNode>
}

/** The data that a host offers, to show chips and to choose new ones. */
export interface ExpressionHost<Context> {
  /** Handed on to both functions. Null: nothing can be inserted. Each change shows the chips anew. */
  context$: Observable<Context | null>
  getPlaceholder(given: { context: Context; expression: ExpressionNode }): Promise<ExpressionPlaceholder>
  /** Usually a `SelectExpressionPlaceholderDialog`. */
  selectPlaceholderDialog(given: { context: Context }): Dialog<ExpressionNode>
}

/** One line of the list of data. */
export interface PlaceholderOption {
  title: string
  subtitle?: string
  /** Class names, such as "ti ti-number". */
  icon: string
  /** The node that is inserted. */
  expression?: ExpressionNode
  /** Asked first; its result is inserted instead. Leaving it leads back to the list. */
  openDialog?: () => Dialog<ExpressionNode>
}

/** Options under one heading. Groups without options are not shown. */
export interface PlaceholderGroup {
  title: string
  description?: string
  placeholders: readonly PlaceholderOption[]
}
