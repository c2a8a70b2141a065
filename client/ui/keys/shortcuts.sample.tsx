import { component } from '#client/core'
import { Button } from '../button/button'

export const title = 'Keyboard shortcuts'

const Help = component('sampleShortcuts', (_, scope) => {
  const { openDialog } = scope.service('ShortcutService')
  return () => <Button onPress={() => void openDialog()}>Show all shortcuts</Button>
})

export const states = { 'All of them': () => <Help /> }
