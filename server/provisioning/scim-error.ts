import { TavrikError } from '#shared/errors/errors'

/** A refusal as SCIM has it. `scimType` says what is wrong where the status alone does not. */
export class ScimError extends Error {
  readonly status: number
  readonly scimType: string | undefined

  constructor(status: number, scimType: string | undefined, detail: string) {
    super(detail)
    this.status = status
    this.scimType = scimType
  }

  /** What the rest of the server refuses has a status of its own. Whatever is unknown is the server's fault, and tells nothing. */
  static from(thrown: unknown): ScimError {
    if (thrown instanceof ScimError) return thrown
    if (!(thrown instanceof TavrikError)) return new ScimError(500, undefined, 'Something went wrong')
    const { statusCode, description } = thrown.toRecord()
    if (thrown.key === 'RESOURCE_ALREADY_EXISTS') return new ScimError(409, 'uniqueness', description)
    return new ScimError(statusCode, statusCode === 400 ? 'invalidValue' : undefined, thrown.message)
  }

  toRecord() {
    return {
      schemas: ['urn:ietf:params:scim:api:messages:2.0:Error'],
      status: String(this.status),
      ...(this.scimType && { scimType: this.scimType }),
      detail: this.message,
    }
  }
}
