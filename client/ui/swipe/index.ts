export { onSlidingFinished } from './swipe'
export { SwipeAction, SwipeMenu, swipeActions } from './swipe-menu'
