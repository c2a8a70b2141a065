import { text } from '#client/core'
import { defineStates, resolvePartials } from '#client/shell'
import { entranceStates } from '#contract/states'

const { forbidIfGuest } = resolvePartials

export default defineStates(entranceStates, {
  organizationAcquisition: {
    title: () => text('ORGANIZATION'),
    view: () => import('./acquisition-page').then(file => file.AcquisitionPage),
    resolve: { ...forbidIfGuest, given: ({ params }) => params },
  },
})
