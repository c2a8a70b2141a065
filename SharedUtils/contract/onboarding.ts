/** How far people come in the setup of their first project, and in the tour behind it. */
import { requests, type } from '#contract/define'

const text = { type: ['string', 'absent'], max: 1000 } as const
const number = { type: ['number', 'absent'] } as const
const texts = { type: ['array', 'absent'], items: { type: 'string', max: 1000 }, max: 100 } as const

export interface OnboardingEvent {
  /** Such as "pre-app-started". */
  name: string
  projectName?: string
  tasks?: readonly string[]
  viewType?: number
  emails?: readonly string[]
  count?: number
}

export const onboardingRequests = requests({
  /** Only the step is stored, never what people typed into it. */
  'POST users/me/onboarding/events': {
    body: {
      event: {
        type: 'object',
        fields: {
          name: { type: 'string', max: 100 },
          projectName: text,
          tasks: texts,
          viewType: number,
          emails: texts,
          count: number,
        },
      },
    },
    answer: type<null>(),
  },
})

declare module '#contract/define' {
  interface Requests extends OnboardingRequests {}
}
type OnboardingRequests = typeof onboardingRequests
