import { configure } from '#client/shell'

export default configure(config =>
  config.setInContext('printList', ['ListActionsService'], ({ ListActionsService }, { list }) =>
    ListActionsService.printWithCurrentFilterAndOrder({ list }),
  ),
)
