import { defineControl } from '../control-view'

export default defineControl('drawingInput', {
  name: 'FILES.DRAWING',
  description: 'DRAWING_INPUT_CONTROL_DESCRIPTION',
  icon: 'pencil',
  Control: () => import('./drawing-control').then(file => file.DrawingControl),
  Settings: () => import('./drawing-settings').then(file => file.DrawingControlSettings),
  needsAreas: true,
})
