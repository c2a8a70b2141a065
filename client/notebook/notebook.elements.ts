import { defineElements } from '#client/shell'

const notebookElements = defineElements({
  'tavrik-notebooks-home-screen': () => import('./home/notebooks-home').then(file => file.NotebooksHome),
  'tavrik-notebook': () => import('./screens').then(file => file.Notebook),
  'tavrik-notebook-graph': () => import('./screens').then(file => file.NotebookGraph),
  'tavrik-notebook-entrance': () => import('./screens').then(file => file.NotebookEntrance),
})
export default notebookElements

declare module '#client/shell' {
  interface Elements extends NotebookElements {}
}
type NotebookElements = typeof notebookElements
