/**
 * Whoever designs a form writes its patterns, and strangers write what is compared with them. Together they can take for
 * ever, and nobody else would be answered meanwhile.
 */
import { createContext, Script } from 'node:vm'
import type { TestPattern } from '#shared/forms/texts'

/** For all texts of one request. Other patterns need a thousandth of it. */
const maxTestMs = 100

const apart: { pattern?: RegExp; text?: string } = createContext(Object.create(null))
const script = new Script('pattern.test(text)')

/** What takes too long has not the form of the pattern. */
export function testWithinLimits(): TestPattern {
  let leftMs = maxTestMs
  return (pattern, text) => {
    if (leftMs < 1) return false
    const start = performance.now()
    Object.assign(apart, { pattern, text })
    try {
      return script.runInContext(apart, { timeout: Math.ceil(leftMs) }) === true
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ERR_SCRIPT_EXECUTION_TIMEOUT') throw error
      return false
    } finally {
      leftMs -= performance.now() - start
      apart.text = undefined
    }
  }
}
