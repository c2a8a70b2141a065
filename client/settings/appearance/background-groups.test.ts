import { expect, test } from 'vitest'
import { hueOf } from './background-groups'

test.each([
  ['#e4edf7', 'BLUE'],
  ['#162B25', 'GREEN'],
  ['#f5ecd9', 'YELLOW'],
  ['#2e241a', 'ORANGE'],
  ['#321d24', 'RED'],
  ['#f7e5e1', 'RED'],
  ['#251f38', 'VIOLET'],
  ['#0c0c0c', 'GREY'],
])('the quiet colour %s is called %s', (colorHex, name) => expect(hueOf(colorHex)).toBe(name))
