import { once } from 'node:events';
import { request, type IncomingMessage } from 'node:http';
import { buffer } from 'node:stream/consumers';

/** A request exactly as given: unlike `fetch`, it adds no header, tidies no path and decodes no body. */
export async function rawRequest(origin: string, path: string, headers: Record<string, string> = {}, method = 'GET') {
  const [res] = (await once(request(origin, { path, headers, method }).end(), 'response')) as [IncomingMessage];
  const body = await buffer(res);
  return { status: res.statusCode, headers: res.headers, body, text: body.toString() };
}
