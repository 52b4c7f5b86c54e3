import { codedError } from '../../src/common/errors.ts';
import { WS_DISCONNECTED } from '../../src/common/protocol/request.ts';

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

/** A request to the page's own server. When that is away, the failure says so in the user's language. */
export async function fetchServer(url: string | URL, init?: RequestInit): Promise<Response> {
  try {
    return await fetch(url, init);
  } catch (cause) {
    if (init?.signal?.aborted) throw cause;
    const isChinese = document.documentElement.lang.startsWith('zh');
    throw codedError(WS_DISCONNECTED, isChinese ? '未连接到服务器' : 'Not connected to the server', { cause });
  }
}
