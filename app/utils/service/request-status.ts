interface Failure { statusCode?: number; status?: number; response?: { status?: number } }

/** The HTTP status of a failed request; none when the service didn't answer at all. */
export function requestStatus(failure: unknown): number | undefined {
  const { statusCode, status, response } = (failure ?? {}) as Failure
  return statusCode ?? status ?? response?.status
}

/** No answer, or one that says that the service itself is in trouble. */
export function isServiceDown(failure: unknown): boolean {
  const status = requestStatus(failure)
  return status === undefined || status >= 500
}
