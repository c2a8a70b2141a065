import { createAccess, defineAccessAction } from '../sharing'

export default defineAccessAction('CREATE_LIST_ACCESS', createAccess)
