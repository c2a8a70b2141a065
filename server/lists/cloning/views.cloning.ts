import { copyViewsOfList, copyViewsOfWorkspace } from '../../views/copy-views'
import { defineCloning } from './cloning'

export default defineCloning({ list: copyViewsOfList, workspace: copyViewsOfWorkspace })
