export { onSlidingFinished } from './swipe'
export { SwipeAction, SwipeMenu } from './swipe-menu'
