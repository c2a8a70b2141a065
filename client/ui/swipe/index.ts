export { SwipeAction, SwipeMenu, swipeActions } from './swipe-menu'
