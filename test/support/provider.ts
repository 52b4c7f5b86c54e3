// A model provider down to the bytes on the wire. For a model that merely has to answer, see `model.ts`.
import type { IncomingHttpHeaders, ServerResponse } from 'node:http';
import { buffer } from 'node:stream/consumers';
import { setImmediate } from 'node:timers/promises';
import { asRecord, type JsonObject, parseJson } from '../../src/common/json.ts';
import { sendJson, serve } from './loopback.ts';

export interface ProviderRequest {
  /** Method and path, such as "GET /models". */
  route: string;
  headers: IncomingHttpHeaders;
  bytes: Buffer<ArrayBuffer>;
  json: JsonObject;
  /** Settles when the answer is complete or its connection is gone. */
  closed: Promise<void>;
}

export type Reply = (res: ServerResponse, request: ProviderRequest) => unknown;

/** Answers requests with the replies in turn, and with 404 once they are used up. */
export async function loopbackProvider(...replies: Reply[]) {
  const requests: ProviderRequest[] = [];
  const { url, port } = await serve(async (req, res) => {
    const closed = new Promise<void>((resolve) => res.on('close', resolve));
    const bytes = await buffer(req);
    const json = asRecord(parseJson(bytes.toString()));
    const request = { route: `${req.method} ${req.url}`, headers: req.headers, bytes, json, closed };
    requests.push(request);
    await (replies.shift() ?? jsonReply({ error: 'no such route' }, 404))(res, request);
  });
  const routes = () => requests.map(({ route }) => route);
  return { url, port, requests, routes, conf: { baseURL: url, apiKey: 'plain-provider-key-0123456789' } };
}

export const jsonReply =
  (body: unknown, status = 200): Reply =>
  (res) =>
    sendJson(res, body, status);

export const bytesReply =
  (body: string | Uint8Array, headers: Record<string, string> = {}): Reply =>
  (res) =>
    res.writeHead(200, headers).end(body);

export const noReply: Reply = () => {};

/** Server-sent events in pieces of two bytes, which cuts through characters too. A text is sent as it stands. */
export const eventsReply =
  (events: readonly unknown[], afterwards: 'end' | 'stay open' = 'end'): Reply =>
  async (res) => {
    const lines = events.map((event) => `data: ${typeof event === 'string' ? event : JSON.stringify(event)}\r\n\r\n`);
    const bytes = Buffer.from(`: comment\n${lines.join('')}`);
    res.writeHead(200, { 'content-type': 'text/event-stream' });
    for (let offset = 0; offset < bytes.length; offset += 2) {
      res.write(bytes.subarray(offset, offset + 2));
      await setImmediate();
    }
    if (afterwards === 'end') res.end();
  };

/** A logger that keeps what it is told. */
export function recordingLogger() {
  const lines: { event: string; detail: JsonObject }[] = [];
  const record = (event: string, detail?: object) => void lines.push({ event, detail: asRecord(detail) });
  const details = (event: string) => lines.filter((line) => line.event === event).map(({ detail }) => detail);
  return { info: record, warn: record, lines, details };
}
