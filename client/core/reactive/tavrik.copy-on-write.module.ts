import { produce } from 'immer'
import { module } from '../module'
import { copyOnWrite } from './observable'

export default module('tavrik.copy-on-write').run([], () => {
  copyOnWrite.produce = produce
})
