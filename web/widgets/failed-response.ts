/** A request that the server answered with an error status. */
export class HttpError extends Error {
  readonly status: number;

  constructor(message: string, status: number) {
    super(message);
    this.status = status;
  }
}

/** The JSON record that an answer holds; an empty one when its body is anything else. */
export async function jsonRecord(response: Response): Promise<Record<string, unknown>> {
  const body: unknown = await response.json().catch(() => null);
  return typeof body === 'object' ? { ...body } : {};
}

/** The failure of an answer, in the words of its body's `error` when it has one. */
export async function responseError(response: Response, otherwise = ''): Promise<HttpError> {
  const { error } = await jsonRecord(response);
  const reason = typeof error === 'string' ? error : '';
  return new HttpError(reason || otherwise || `HTTP ${response.status}`, response.status);
}
