export { Cover, type CoverView } from './cover'
