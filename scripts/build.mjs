// `npm run build`: installs and builds what is missing, and runs nothing. Whoever runs the server then need not be allowed
// to write here.
import { build, install, stop } from './prepare.mjs'

install()
try {
  console.log(`Built: ${build()}`)
} catch (error) {
  stop(/** @type {Error} */ (error).message)
}
