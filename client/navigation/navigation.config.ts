import { configure } from '#client/shell'

export default configure(config =>
  config.set('TavrikUiDialogService.defaultDockSettings', { navigationPanel: { dockMode: 'outerLeft', isOpen: true } }),
)
