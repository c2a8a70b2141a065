// How the writer of PDFs begins where the server is not built: in development and in tests. Node.js alone can't run its
// source.
import { fileURLToPath } from 'node:url'
import { runnerImport } from 'vite'

const at = (/** @type {string} */ path) => fileURLToPath(new URL(path, import.meta.url))
await runnerImport(at('pdf-thread.ts'), { root: at('../..'), logLevel: 'error' })
