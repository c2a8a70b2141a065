export { pinchToZoom } from './pinch'
export { ZoomContainer } from './zoom-container'
export { TavrikZoomLogic, type Transformation, type ZoomLogic } from './zoom-logic'
