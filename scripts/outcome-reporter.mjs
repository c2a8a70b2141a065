// Tells `scripts/test.mjs` how each file of tests ended, errors that no test caught included.
import { writeFileSync } from 'node:fs'
import { relative } from 'node:path'
import { root } from './prepare.mjs'

/** @typedef {{ passed: number, failed: string[] }} Outcome */

export default class OutcomeReporter {
  /**
   * @param {ReadonlyArray<import('vitest/node').TestModule>} modules
   * @param {ReadonlyArray<{ message?: string, VITEST_TEST_PATH?: string }>} errors
   */
  onTestRunEnd(modules, errors) {
    /** @type {Record<string, Outcome>} */
    const files = {}
    for (const module of modules) {
      const tests = [...module.children.allTests()]
      const failed = tests.filter(test => test.result().state === 'failed').map(test => test.fullName)
      // A file that broke off before or between its tests has none that failed.
      if (!module.ok() && !failed.length) failed.push('the file itself')
      const passed = tests.filter(test => test.result().state === 'passed').length
      files[relative(root, module.moduleId)] = { passed, failed }
    }
    const elsewhere = []
    for (const { message = '', VITEST_TEST_PATH: path } of errors) {
      const file = path && files[relative(root, path)]
      if (file) file.failed.push(`an error that no test caught: ${message}`)
      else elsewhere.push(message)
    }
    writeFileSync(process.env.TAVRIK_TEST_OUTCOME ?? '', JSON.stringify({ files, elsewhere }))
  }
}
