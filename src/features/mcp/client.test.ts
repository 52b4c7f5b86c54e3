/*
 * Runs the MCP client against real child processes and loopback HTTP servers, so that framing,
 * timeouts and shutdown are tested along with the protocol. Most tests build a server definition,
 * connect through the helpers below and look at results, errors or the client's status. Small
 * servers are given as source text of a handler that runs in the child process, which is why their
 * code stands in strings. The last test feeds the event stream reader directly.
 */
import { spawn } from 'node:child_process';
import { Readable } from 'node:stream';
import { json } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { whenDone } from '../../../test/support/lifetime.ts';
import { freePort, sendJson, serve } from '../../../test/support/loopback.ts';
import { EVERYTHING, everythingServer, smallServer } from '../../../test/support/mcp.ts';
import type { McpServerDef } from '../../common/config.ts';
import { asRecord } from '../../common/json.ts';
import { createMcpClient } from './client.ts';
import { readEventStream } from './transports/event-stream.ts';

/**
 * The sandbox is off unless the definition says otherwise. Closing is registered at once, so a
 * client whose connect() fails is cleaned up too.
 */
function clientFor(def: McpServerDef) {
  const client = createMcpClient('s', { sandbox: false, ...def });
  whenDone(() => client.close());
  return client;
}

async function connected(def: McpServerDef) {
  const client = clientFor(def);
  await client.connect();
  return client;
}

/**
 * Starts the reference server on a free port and returns only once it listens; connecting earlier
 * would be refused.
 */
async function everythingAt(mode: string, path: string): Promise<McpServerDef> {
  const port = await freePort();
  const child = spawn(process.execPath, [EVERYTHING, mode], { env: { PORT: String(port) } });
  whenDone(() => child.kill('SIGKILL'));
  // Nobody reads this output, and a full pipe could block the child.
  child.stdout.resume();
  // The server counts as ready when its error output mentions the port.
  await new Promise((listening) => child.stderr.on('data', (text) => `${text}`.includes(`${port}`) && listening(null)));
  return { url: `http://127.0.0.1:${port}${path}` };
}

test.each([
  ['stdio', async () => everythingServer],
  ['http', () => everythingAt('streamableHttp', '/mcp')],
  ['sse', () => everythingAt('sse', '/sse')],
])('the reference server lists and runs its tools over %s', async (transport, start) => {
  const client = await connected(await start());
  expect(client).toMatchObject({ transport, status: 'connected' });
  expect(await client.listTools()).toContainEqual(expect.objectContaining({ name: 'echo' }));
  // Both calls wait at the same time, so each answer has to find its own request by id.
  const [echo, image] = await Promise.all([
    client.callTool('echo', { message: '你好' }),
    client.callTool('get-tiny-image'),
  ]);
  expect(echo).toEqual({ content: 'Echo: 你好', isError: false });
  expect(image.media).toMatchObject([{ type: 'image', mimeType: 'image/png' }]);
});

// The second case writes two lines before it exits, and only the last is expected in the reason.
// The third never answers, so the 50 ms of its definition run out.
test.each<[string, McpServerDef]>([
  ['spawn failed: spawn /no/such ENOENT', { command: '/no/such' }],
  ['process exited (code 1): second', smallServer(`() => { console.error('first\\nsecond'); process.exit(1) }`)],
  ['MCP request timeout: initialize (50ms)', { ...smallServer('() => new Promise(() => {})'), timeoutMs: 50 }],
])('connecting fails with %s', async (reason, def) => {
  await expect(clientFor(def).connect()).rejects.toThrow(`MCP server "s" connect failed: ${reason}`);
});

test('an address that cannot be reached fails with the reason', async () => {
  const url = `http://127.0.0.1:${await freePort()}`;
  await expect(clientFor({ url }).connect()).rejects.toThrow('ECONNREFUSED');
});

test('a server that closes its input is in error, and takes nobody with it', async () => {
  // The interval keeps the process alive after its input is closed. The failure therefore comes
  // from writing to the pipe and not from the process ending.
  const deaf = `({ method }) => { if (method !== 'tools/list') return;
    process.stdin.destroy(); require('fs').closeSync(0); setInterval(() => {}, 1000) }`;
  const client = await connected(smallServer(deaf));
  // This request makes the server close its input, so it has to be answered before the next call
  // is sent.
  await client.listTools();
  await expect(client.callTool('echo')).rejects.toThrow(/EPIPE/);
  expect(client.status).toBe('error');
});

test("a banner is skipped, and a server's request is refused under its own id", async () => {
  // The server holds back its answer to tools/call until the client has refused roots/list, then
  // returns that refusal as the content. The expected text below is thus the very message the
  // client sent.
  const asking = `(request) => {
    if (request.error) globalThis.finish({ content: [JSON.stringify(request)] });
    if (request.method !== 'tools/call') return;
    console.log('Welcome!\\r\\n'); say({ id: 'x', method: 'roots/list' });
    return new Promise((finish) => (globalThis.finish = finish)) }`;
  const { content } = await (await connected(smallServer(asking))).callTool('echo');
  expect(content).toBe(
    '{"jsonrpc":"2.0","id":"x","error":{"code":-32601,"message":"method not supported: roots/list"}}',
  );
});

test('pages of tools are followed, but not for ever', async () => {
  // With `last` 1, cursor 0 gives t0 and next cursor 1, then cursor 1 gives t1 and an empty
  // cursor, which ends the list. With Infinity there is always a next cursor, and the client has
  // to stop by itself.
  const paging = (last: number) =>
    smallServer(`({ method, params: { cursor = 0 } }) => method !== 'tools/list' ? undefined
      : { tools: [{ name: 't' + cursor }], nextCursor: cursor < ${last} ? cursor + 1 : '' }`);
  expect(await (await connected(paging(1))).listTools()).toEqual([{ name: 't0' }, { name: 't1' }]);
  await expect((await connected(paging(Infinity))).listTools()).rejects.toThrow('did not end');
});

test('closing ends an attempt quietly and fails the calls that wait', async () => {
  const early = clientFor(smallServer());
  // Not awaited, so that close() comes in the middle of the attempt.
  const attempt = early.connect();
  await early.close();
  expect(await attempt).toBeNull();

  const client = await connected(smallServer());
  const call = client.callTool('echo');
  await client.close();
  await expect(call).rejects.toThrow('client closed');
  expect(client).toMatchObject({ status: 'closed', pid: 0 });
});

test('over HTTP the session, the agreed version, the configured headers and the login go with every request', async () => {
  const seen: unknown[][] = [];
  const { url } = await serve(async (req, res) => {
    const { 'mcp-session-id': session, 'mcp-protocol-version': version, 'x-key': key, authorization } = req.headers;
    seen.push([req.method, session, version, key, authorization]);
    const { id, method } = req.method === 'POST' ? asRecord(await json(req)) : {};
    if (method === 'tools/call') return res.writeHead(401).end('who?');
    // Notifications and the closing DELETE carry no id and get an empty 202.
    if (!id) return res.writeHead(202).end();
    sendJson(res.setHeader('mcp-session-id', 'S'), { jsonrpc: '2.0', id, result: { protocolVersion: 'v2' } });
  });
  // The password is percent-encoded in the address and has to be decoded for the login: p%40ss
  // becomes p@ss.
  const client = await connected({ url: url.replace('//', '//me:p%40ss@'), headers: { 'X-Key': 'k' } });
  const login = `Basic ${Buffer.from('me:p@ss').toString('base64')}`;
  await expect(client.callTool('echo')).rejects.toThrow('HTTP 401: who?');
  await client.close();
  // close() does not wait for the DELETE to arrive, hence the polling. The first POST has no
  // session yet and offers the client's own version; the initialized notification, the tool call
  // and the DELETE carry what the server answered.
  await expect
    .poll(() => seen)
    .toEqual([
      ['POST', undefined, '2025-06-18', 'k', login],
      ...['POST', 'POST', 'DELETE'].map((verb) => [verb, 'S', 'v2', 'k', login]),
    ]);
});

// Without a body the server never responds, so the 100 ms run out. A timeout of 0 means the
// default, which leaves the other two cases to fail by what the stream holds.
test.each([
  ['SSE endpoint timeout (100ms)', undefined, 100],
  ['SSE stream ended', ': hello\n\n', 0],
  ['SSE endpoint event is empty', 'event: endpoint\ndata:\n\n', 0],
])('an event stream fails with %s', async (reason, body, timeoutMs) => {
  const { url } = await serve((_req, res) => body && res.end(body));
  await expect(clientFor({ url: `${url}/sse`, timeoutMs }).connect()).rejects.toThrow(reason);
});

test('events are the same wherever the stream is cut', async () => {
  // The bytes mix all three line endings, a comment and a character of three bytes, so some cuts
  // fall inside that character or between \r and \n. The last event lacks its blank line and must
  // not be reported.
  const bytes = Buffer.from(': hi\r\nevent: e\r\ndata: 你\r\ndata: b\r\n\r\ndata: c\r\rdata: d\n\ndata: unfinished\n');
  for (let cut = 0; cut < bytes.length; cut++) {
    const events: string[] = [];
    const chunks = Readable.from([bytes.subarray(0, cut), bytes.subarray(cut)]);
    await readEventStream(chunks, (name, data) => events.push(`${name}=${data}`));
    expect(events).toEqual(['e=你\nb', 'message=c', 'message=d']);
  }
});
