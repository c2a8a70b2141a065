/** Notebooks: pages of blocks that refer to each other. The block editor itself is a view of lists. */
export type * from './services/types'
