// What only one process may do at a time. Whoever was killed in the middle holds up nobody.
import { readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'

/**
 * After this a file that nobody touched says nothing any more: after a restart its process number can be somebody
 * else's.
 */
const untouched = 10 * 60_000

/** Waits until nobody else holds the lock, then runs the action. @param {string} lock @param {string} what @param {() => void} action */
export function alone(lock, what, action) {
  for (let isTold = false; !hold(lock); isTold = true) {
    if (!isTold) console.log(`Another process is busy ${what}; waiting …`)
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 200)
  }
  try {
    action()
  } finally {
    rmSync(lock, { force: true })
  }
}

/** Takes the lock, if nobody holds it. @param {string} lock a file that exists while somebody does, with their process number in it */
export function hold(lock) {
  if (isHeld(lock)) return false
  try {
    writeFileSync(lock, String(process.pid), { flag: 'wx' })
    return true
  } catch (error) {
    if (/** @type {NodeJS.ErrnoException} */ (error).code === 'EEXIST') return false
    // Whoever may not write here would wait for ever.
    throw error
  }
}

/** Also clears away the lock of somebody who is gone. @param {string} lock */
function isHeld(lock) {
  try {
    const age = Date.now() - statSync(lock).mtimeMs
    // A file of this very moment may not bear its number yet.
    if (age < 1000 || (age < untouched && isAlive(Number(readFileSync(lock, 'utf8'))))) return true
    rmSync(lock)
  } catch {
    // It went in between.
  }
  return false
}

/** @param {number} pid */
function isAlive(pid) {
  try {
    return pid > 0 && process.kill(pid, 0)
  } catch {
    return false
  }
}

/**
 * Says until this process ends that a file or folder is in use. Only its owner can: a service that runs under an account of
 * its own goes without. @param {string} path
 */
export function keepInUse(path) {
  const touch = () => {
    try {
      utimesSync(path, new Date(), new Date())
    } catch {
      // It is somebody else's, or lies where nothing can be written.
    }
  }
  touch()
  setInterval(touch, 60_000).unref()
}

/** @param {string} path */
export const isInUse = path => Date.now() - statSync(path).mtimeMs < untouched
