import { component, ObservableValue } from '#client/core'
import { Button } from '../button/button'
import { Empty } from '../load/empty'
import { FloatableModal } from './floatable-modal'

export const title = 'Floating window'

const Meeting = component('sampleMeeting', () => {
  const isOpen$ = ObservableValue(false)
  return () => (
    <>
      <Button aria-expanded={isOpen$.getValue()} onPress={() => isOpen$.setValue(!isOpen$.getValue())}>
        Meeting
      </Button>
      {isOpen$.getValue() && (
        <FloatableModal title="Wordmark review" onCloseButtonClicked={() => isOpen$.setValue(false)}>
          <Empty icon="video" title="Nobody else is here yet" />
        </FloatableModal>
      )}
    </>
  )
})

export const states = { 'Press to open': () => <Meeting /> }
