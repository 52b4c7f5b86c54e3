import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from 'node:http';
import { errorMessage } from '../../../common/errors.ts';

const MAX_BODY_BYTES = 1024 * 1024;

/** A request with its parsed target, and the response to it. */
export interface Exchange {
  req: IncomingMessage;
  res: ServerResponse;
  url: URL;
}

/** Ends a route: the pipeline answers it with the status, and the message as `error`. */
export class HttpError extends Error {
  readonly status: number;

  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}

export const notFound = (message = 'not found') => new HttpError(404, message);
export const unauthorized = () => new HttpError(401, 'unauthorized');
export const forbidden = () => new HttpError(403, 'forbidden');
export const methodNotAllowed = () => new HttpError(405, 'method not allowed');

/** A whole body with its length. Node leaves the body out of an answer to HEAD. */
export function sendBody(res: ServerResponse, status: number, body: string, headers: OutgoingHttpHeaders): void {
  res.writeHead(status, { ...headers, 'Content-Length': Buffer.byteLength(body) }).end(body);
}

export function sendJson(res: ServerResponse, status: number, body: unknown): void {
  sendBody(res, status, JSON.stringify(body), { 'Content-Type': 'application/json; charset=utf-8' });
}

/** Answers a failure, or cuts the connection when it is too late for that. */
export function sendFailure(res: ServerResponse, error: unknown): void {
  if (res.headersSent) res.destroy();
  else sendJson(res, error instanceof HttpError ? error.status : 500, { error: errorMessage(error) });
}

/** The body as text. Fails as soon as it passes the limit, and keeps nothing of the rest. */
export function readBody(req: IncomingMessage, limit = MAX_BODY_BYTES): Promise<string> {
  return new Promise((resolve, reject) => {
    const chunks: Buffer[] = [];
    let total = 0;
    req.on('data', (chunk: Buffer) => {
      total += chunk.length;
      if (total > limit) reject(new Error('body too large'));
      else chunks.push(chunk);
    });
    req.on('end', () => resolve(Buffer.concat(chunks).toString()));
    req.on('error', reject);
  });
}

/** The body's JSON value; null for an empty body. */
export async function readJsonBody(req: IncomingMessage): Promise<unknown> {
  try {
    return JSON.parse((await readBody(req)) || 'null');
  } catch (error) {
    throw new HttpError(400, errorMessage(error));
  }
}
