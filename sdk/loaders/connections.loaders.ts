import { defineLoaders } from '../interfaces'

export default defineLoaders(({ tavrikFetch }) => ({
  CURRENT_USER: { loadNewsletterStatus: () => tavrikFetch('GET users/me/newsletterStatus') },
}))
