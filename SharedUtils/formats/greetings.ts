/** The text that greets somebody at this hour of the day. */
export const greetingAt = (hour: number) =>
  hour > 16 || hour < 4
    ? 'GREETINGS.GOOD_EVENING_USER'
    : hour > 11
      ? 'GREETINGS.GOOD_AFTERNOON_USER'
      : 'GREETINGS.GOOD_MORNING_USER'
