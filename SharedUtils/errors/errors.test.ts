/*
 * Holds the table of errors to its promises: a code leads back to its own row, and an error that
 * went through JSON keeps its key and texts.
 */
import { expect, test } from 'vitest'
import { errorKeyOf, TavrikError, TavrikErrorCodes } from './errors'

test('every code names one error', () => {
  // `errorKeyOf` takes the first match, so a code used twice would fail here for the later row.
  for (const [key, { code }] of Object.entries(TavrikErrorCodes)) expect(errorKeyOf(code)).toBe(key)
})

test('an error is the same one after a border, and unknown things have a name', () => {
  const overBorder = (thing: unknown) => TavrikError.from(JSON.parse(JSON.stringify(thing)))
  const missing = overBorder(new TavrikError('NOT_FOUND', 'There is no list 7').toRecord())
  expect(missing).toMatchObject({
    key: 'NOT_FOUND',
    message: 'There is no list 7',
    descriptionTranslateId: 'ERRORS.NOT_FOUND.DESCRIPTION',
  })

  // `$&` would insert the matched place if it were used as a replacement string; here it must come
  // out literally.
  const filled = overBorder(TavrikError.filled('FORMULA_UNKNOWN_CHARACTER', 3, '$&').toRecord())
  expect(filled.description).toBe("Syntax error: Character '$&' is not allowed at position 3.")

  // A text that a server wrote for this very case is not replaced by the general one.
  const special = overBorder({ code: 'C2', description: 'This link leads nowhere.' })
  expect(special).toMatchObject({
    key: 'NOT_FOUND',
    description: 'This link leads nowhere.',
    descriptionTranslateId: undefined,
  })

  for (const thing of [undefined, null, 'text', { code: 'X9' }, new TypeError('x is undefined')])
    expect(TavrikError.from(thing).key).toBe('UNKNOWN_ERROR')
})
