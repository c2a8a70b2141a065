// How the reader of CSV files begins where the server is not built: in development and in tests. Node.js alone can't run
// its source.
import { fileURLToPath } from 'node:url'
import { runnerImport } from 'vite'
import { serverTexts } from '../texts-plugin.mjs'

const at = (/** @type {string} */ path) => fileURLToPath(new URL(path, import.meta.url))
await runnerImport(at('sheet-thread.ts'), { root: at('../..'), logLevel: 'error', plugins: [serverTexts()] })
