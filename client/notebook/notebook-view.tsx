/** `tavrik-notebook`: the notes list of a notebook as its pages, or the one that the address names. */
import './notebook.css'
import { component, peek } from '#client/core'
import type { ListViewContext } from '#client/lists'
import { Loaded, load, SkeletonRows } from '#client/ui'
import { NotebookScreen } from './notebook-screen'

/** What is below finds the services of the notebook. */
export const Notebook = component<{ context: ListViewContext }>('tavrikNotebook', ({ context$ }, scope) => {
  const services = load(scope, () => scope.service('tavrikLazyLoad').load('tavrik.quillbrook'))
  return () => (
    <Loaded of={services} skeleton={<SkeletonRows />}>
      {() => <NotebookScreen context={peek(context$)} />}
    </Loaded>
  )
})
