/** Mara's organization, and a directory that speaks SCIM to it. Another library than ours reads each answer. */
import SCIMMY from 'scimmy'
import { expect } from 'vitest'
import { openOrganization } from '../organizations/testing'

// biome-ignore lint/suspicious/noExplicitAny: a test reads what it expects.
type Answer = { status: number; body: Record<string, any> }

/** What it would not have written itself gets lost there, or is refused. */
function checkAnswer({ status, body }: Answer): void {
  if (status >= 400) {
    // It throws what it reads.
    expect(() => new SCIMMY.Messages.ErrorResponse(body as never)).toThrow(
      expect.objectContaining({ status: String(status), scimType: body.scimType, message: body.detail }),
    )
    return
  }
  for (const resource of body.Resources ?? [body]) {
    const schema = { User: SCIMMY.Schemas.User, Group: SCIMMY.Schemas.Group }[resource.meta?.resourceType as string]
    if (schema) {
      const { schemas: _, meta: __, ...read } = JSON.parse(JSON.stringify(schema.definition.coerce(resource, 'out')))
      expect(resource).toMatchObject(read)
      expect(Object.keys(read).sort()).toEqual(
        Object.keys(resource)
          .filter(key => !/^(schemas|meta)$/.test(key))
          .sort(),
      )
    }
  }
}

export async function openDirectory() {
  const opened = await openOrganization()
  const { ask, url, organization } = opened
  await ask('PUT organizations/:organizationId/scim', { scimIsEnabled: true }, organization)
  const { secret } = await ask('POST organizations/:organizationId/scim/secret', organization)
  const scimAs = (token: string, organizationId: number) =>
    async function scim(method: string, path: string, resource?: object): Promise<Answer> {
      const response = await fetch(`${url}/api/scim/v2/organizations/${organizationId}/${path}`, {
        method,
        headers: { authorization: `Bearer ${token}`, 'content-type': 'application/scim+json' },
        body: resource && JSON.stringify(resource),
      })
      const answer = { status: response.status, body: response.status === 204 ? {} : await response.json() }
      if (response.status !== 204) checkAnswer(answer)
      return answer
    }
  return { ...opened, secret, scimAs, scim: scimAs(secret, organization.organizationId) }
}

export const patch = (...Operations: object[]) => ({
  schemas: ['urn:ietf:params:scim:api:messages:2.0:PatchOp'],
  Operations,
})
