export type { BackgroundsService } from './backgrounds-service'
export {
  type BackgroundSettings,
  getBackgroundPreviewStyles,
  getThemeFromSettings,
  isDarkBackground,
  isTransparentBackground,
} from './looks'
