import { without } from 'es-toolkit'
import { defineTagging } from '../assignments'

export default defineTagging('REMOVE_USER_TAG', without)
