/** Makes a question whose answer counts only until the next one is asked: a late answer is undefined. */
export function latest<Question extends unknown[], Answer>(ask: (...question: Question) => Promise<Answer>) {
  let last = 0
  return async (...question: Question): Promise<Answer | undefined> => {
    const own = ++last
    try {
      const answer = await ask(...question)
      return own === last ? answer : undefined
    } catch (error) {
      if (own === last) throw error
      return undefined
    }
  }
}
