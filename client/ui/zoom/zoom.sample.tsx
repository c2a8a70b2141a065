/*
 * Shows two ways to zoom: the container that magnifies and moves its content, and the bare pinch
 * that only changes a number, used here as a font size.
 */
import { component, directive, ObservableValue } from '#client/core'
import { pinchToZoom } from './pinch'
import { ZoomContainer } from './zoom-container'

export const title = 'Zooming'

const well = 'height: 140px; border-radius: var(--tav-radius-l); background: var(--tav-surface-sunken)'
const middle = 'display: grid; place-items: center; height: 100%'

const Factor = component('sampleFactor', (_, scope) => {
  // The pinch sets no limits itself, so the value keeps its own: 0.2 becomes 0.5, and 7 becomes 3.
  const factor$ = ObservableValue.withOptions(1, { normalize: factor => Math.min(Math.max(factor, 0.5), 3) })
  const pinches = directive(pinchToZoom(scope, factor$))
  return () => (
    <div ref={pinches} style={well}>
      <span style={`${middle}; font-size: ${factor$.getValue()}em`}>{Math.round(factor$.getValue() * 100)} %</span>
    </div>
  )
})

export const states = {
  'Ctrl and the wheel, two fingers, plus and minus': () => (
    <div style={well}>
      <ZoomContainer label="Floor plan">
        <span style={middle}>Room 2.14</span>
      </ZoomContainer>
    </div>
  ),
  'Only a factor': () => <Factor />,
}
