import { union } from 'es-toolkit'
import { defineTagging } from '../assignments'

export default defineTagging('ASSIGN_USER_TAG', (tagIds, tagId) => union(tagIds, [tagId]))
