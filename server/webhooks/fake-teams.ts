/**
 * Microsoft Teams for tests: the script that pages load as its client SDK. It speaks with whatever stands as `teams` on
 * the page around them, and hands a sign-in from its window to the page that has opened it.
 */
export const teamsScript = `{
  const teams = window.top.teams ?? { context: { user: { id: 'directory-id' } } }
  const answer = result => {
    opener.postMessage({ teams: result }, location.origin)
    close()
  }
  window.microsoftTeams = {
    app: { initialize: async () => {}, getContext: async () => teams.context },
    pages: {
      getConfig: async () => teams.configuration,
      config: {
        setConfig: async configuration => { teams.configuration = { ...teams.configuration, ...configuration } },
        registerOnSaveHandler: handler => { teams.onSave = handler },
        setValidityState: isValid => { teams.canSave = isValid },
      },
    },
    authentication: {
      authenticate: ({ url }) => new Promise((resolve, reject) => {
        const popup = open(url, 'teams', 'width=600,height=700')
        addEventListener('message', function hear({ data, origin, source }) {
          if (source !== popup || origin !== location.origin) return
          removeEventListener('message', hear)
          if (data.teams.error) reject(new Error(data.teams.error))
          else resolve(data.teams.result)
        })
      }),
      notifySuccess: result => opener && answer({ result }),
      notifyFailure: error => opener && answer({ error }),
    },
  }
}`
