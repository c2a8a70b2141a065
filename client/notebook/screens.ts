/** What loads with the first screen of this area. */
export { NotebookGraph } from './graph/graph-screen'
export { NotebookEntrance } from './notebook-entrance'
export { Notebook } from './notebook-view'
