/** `TavrikLuceneService`: turns what people type into a search field into the tree that store and server evaluate. */
import type { LuceneNode, LuceneQuery } from '#shared/search/lucene'

const preload = () => import('./query-parser')

const getTermsForQuery = (node: LuceneQuery): string[] =>
  node ? [...getTermsForQuery(node.left), ...getTermsForQuery(node.right), ...(node.term ? [node.term] : [])] : []

export const TavrikLuceneService = {
  preload,
  /** Never fails: what is no query, as most are while they are typed, is searched for as it stands. */
  async parseQueryString(query: string): Promise<LuceneNode> {
    try {
      return (await preload()).parseQuery(query)
    } catch (error) {
      console.warn('Invalid lucene query:', error)
      return { left: { field: '<implicit>', term: query } }
    }
  },
  getTermsForQuery,
  getHighlightTermsForQuery: (node: LuceneQuery): string[] => [
    ...new Set(getTermsForQuery(node).map(term => term.toLowerCase().replace(/^\*|\*$/g, ''))),
  ],
}
