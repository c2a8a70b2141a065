// Says which tests in Node.js can't share their modules with others.
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

/** Such a file changes modules themselves: the next one would get them as it leaves them. */
const changesModules = /\bvi\.(mock|doMock|resetModules)\(/

/** @param {string[]} folders @returns {string[]} */
export const filesThatChangeModules = folders =>
  folders
    .flatMap(folder => readdirSync(folder, { recursive: true }).map(name => join(folder, String(name))))
    .filter(file => file.endsWith('.test.ts') && changesModules.test(readFileSync(file, 'utf8')))
