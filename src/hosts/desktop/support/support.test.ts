import type { IncomingMessage, ServerResponse } from 'node:http';
import { json } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import manifest from '../../../../package.json' with { type: 'json' };
import { tempLogger } from '../../../../test/support/logs.ts';
import { sendJson, serve } from '../../../../test/support/loopback.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { createDiagnosticBuffer } from './diagnostics.ts';
import type { FeedbackPayload } from './feedback.ts';
import { redactFeedback } from './redaction.ts';
import { feedbackAuthorization, kessamDesktopServices, serviceURL, updateServiceURL } from './services.ts';
import { createDesktopSupport, type DesktopSupportOptions } from './support.ts';

const MINUTE = 60_000;
const DESCRIPTION = 'The dock is upside down';

/** A frame header for a picture of this size, as much of a JPEG as is looked at before it is decoded. */
function jpeg(width = 2048, height = 2048, marker = 0xc0): { mime: string; data: string } {
  const bytes = Buffer.from([0xff, 0xd8, 0xff, 0xe0, 0, 2, 0xff, marker, 0, 8, 8, 0, 0, 0, 0, 0, 0, 0, 0]);
  bytes.writeUInt16BE(height, 11);
  bytes.writeUInt16BE(width, 13);
  return { mime: 'image/jpeg', data: bytes.toString('base64') };
}

/** The support service of a user who is signed in to a gateway on loopback, which takes the reports. */
async function signedIn(
  answer: (req: IncomingMessage, res: ServerResponse) => unknown,
  options?: DesktopSupportOptions,
) {
  const reports: { headers: IncomingMessage['headers']; report: FeedbackPayload }[] = [];
  const { url } = await serve(async (req, res) => {
    reports.push({ headers: req.headers, report: (await json(req)) as FeedbackPayload });
    return answer(req, res);
  });
  const credential = { baseURL: `${url}/api/v1`, apiKey: 'sk-gateway' };
  const { logger, lines } = tempLogger();
  const clock = { now: Date.now() };
  const support = createDesktopSupport({
    version: '1.2.3',
    logger,
    now: () => clock.now,
    normalizeImage: async () => Buffer.from('encoded afresh'),
    getConfig: () => ({ ...kessamDesktopServices(credential.baseURL), credential }),
    ...options,
  });
  const owner = {};
  const ask = (action: string, args = {}) =>
    support.handle(owner, { action, ...args }) as Promise<Record<string, string>>;
  const preview = (args = {}) => ask('preview', { description: DESCRIPTION, ...args });
  return { url, support, reports, lines, clock, ask, preview };
}

const accept = (_req: IncomingMessage, res: ServerResponse) => sendJson(res, { ok: true, ticketId: 'T-7' });

test('a report is sent once, as it was previewed, and with the key of the gateway that takes it', async () => {
  const { url, reports, lines, ask, preview } = await signedIn(accept);
  const { id, payload, destination } = await preview({ images: [jpeg()], includeDiagnostics: 'true' });
  expect(destination).toBe(`${url}/api/v1/ostrel/desktop/feedback`);
  expect(payload).toEqual({
    id,
    images: [{ mime: 'image/jpeg', data: Buffer.from('encoded afresh').toString('base64') }],
    description: DESCRIPTION,
    diagnostics: expect.objectContaining({ appVersion: '1.2.3', platform: process.platform }),
  });

  const submit = () => ask('submit', { id, confirmed: true });
  const sent = await Promise.all([submit(), submit()]);
  expect([...sent, await submit()]).toEqual(Array(3).fill({ ticketId: 'T-7' }));
  expect(reports).toMatchObject([
    { headers: { 'idempotency-key': id, authorization: 'Bearer sk-gateway' }, report: payload },
  ]);
  expect(JSON.stringify(lines())).not.toContain('sk-gateway');
});

test('nothing is sent that was not previewed of late, or to another place than was shown', async () => {
  const moved = { feedbackURL: 'https://elsewhere.test/' };
  const { clock, ask, preview, reports } = await signedIn(accept, {
    getConfig: () => ({ ...moved, credential: null }),
  });
  const refusal = (args: object) => ask('submit', args).then(String, ({ code }) => code);
  const { id } = await preview();
  expect(await refusal({ id })).toBe('previewRequired');
  expect(await refusal({ id: 'other', confirmed: true })).toBe('previewRequired');
  clock.now += 15 * MINUTE + 1;
  expect(await refusal({ id, confirmed: true })).toBe('previewRequired');

  const again = await preview();
  moved.feedbackURL = 'https://somewhere.test/';
  expect(await refusal({ id: again.id, confirmed: true })).toBe('previewRequired');
  moved.feedbackURL = '';
  const nowhere = await preview();
  expect([nowhere.destination, await refusal({ id: nowhere.id, confirmed: true })]).toEqual(['', 'notConfigured']);
  expect(reports).toEqual([]);
});

test.each<[string, (req: IncomingMessage, res: ServerResponse) => unknown]>([
  ['a redirect', (_req, res) => res.writeHead(307, { location: '/' }).end()],
  ['an error', (_req, res) => sendJson(res, { ok: true, ticketId: 'T' }, 500)],
  ['a long receipt', (_req, res) => sendJson(res, { ok: true, ticketId: 'T', more: 'x'.repeat(16_384) })],
  ['no ticket', (_req, res) => sendJson(res, { ok: true, ticketId: '<b>T</b>' })],
])('%s in place of a receipt leaves the report to be sent again', async (_name, answer) => {
  const state = { answer };
  const { ask, preview, reports } = await signedIn((req, res) => state.answer(req, res));
  const { id } = await preview();
  await expect(ask('submit', { id, confirmed: true })).rejects.toMatchObject({ code: 'feedbackFailed' });
  state.answer = accept;
  expect(await ask('submit', { id, confirmed: true })).toEqual({ ticketId: 'T-7' });
  expect(new Set(reports.map(({ headers }) => headers['idempotency-key'])).size).toBe(1);
});

test.each([
  ['a short description', { description: ' abcd ' }, 'invalidFeedback'],
  ['a long one', { description: 'x'.repeat(10_001) }, 'invalidFeedback'],
  ['seven pictures', { images: Array(7).fill(jpeg()) }, 'invalidImages'],
  ['a picture that is too wide', { images: [jpeg(2049)] }, 'invalidImages'],
  ['a lossless picture', { images: [jpeg(1, 1, 0xc3)] }, 'invalidImages'],
  ['no JPEG', { images: [{ mime: 'image/jpeg', data: 'iVBORw0KGgo=' }] }, 'invalidImages'],
  ['a data URL', { images: [{ ...jpeg(), data: `data:image/jpeg;base64,${jpeg().data}` }] }, 'invalidImages'],
])('%s is refused', async (_name, args, code) => {
  const { preview } = await signedIn(accept);
  await expect(preview(args)).rejects.toMatchObject({ code });
});

test('the diagnostics are times and numbers of the last events, and no more than 200', async () => {
  const clock = { now: 1_000_000 };
  const diagnostics = createDiagnosticBuffer({ now: () => clock.now });
  diagnostics.record(EVENTS.desktop.start, { pid: 7 });
  clock.now += 16 * MINUTE;
  diagnostics.record(EVENTS.fetch.request, { ms: 1 });
  diagnostics.record(EVENTS.fetch.error, { url: 'https://secret.test', status: '500', ms: 12, phase: 'lunar' });
  diagnostics.record(EVENTS.desktop.updateState, { phase: 'ready' });
  const { preview } = await signedIn(accept, { diagnostics });
  const { payload } = await preview({ includeDiagnostics: true });
  expect(payload).toMatchObject({
    diagnosticBundle: {
      format: 1,
      since: clock.now - 15 * MINUTE,
      updatePhase: 'idle',
      events: [
        { time: clock.now, event: 'fetch.error', ms: 12 },
        { time: clock.now, event: 'desktop.update_state', phase: 'ready' },
      ],
    },
  });
  expect(JSON.stringify(payload)).not.toMatch(/secret|lunar|500/);
  for (let i = 0; i <= 200; i++) diagnostics.record(EVENTS.error.generic, { attempt: i });
  expect(
    diagnostics
      .snapshot()
      .events.map(({ attempt }) => attempt)
      .slice(0, 2),
  ).toEqual([1, 2]);
});

test.each([
  ['Authorization: Bearer abc.def, next', 'Authorization: Bearer [REDACTED], next'],
  ['my key sk-proj-abcd_EFGH-ijkl1234 failed', 'my key [REDACTED] failed'],
  ['github_pat_0123456789abcdef0 and skim', '[REDACTED] and skim'],
  ['password : hunter2; API-KEY=xyz', 'password : [REDACTED]; API-KEY=[REDACTED]'],
  ['see /Users/ada/notes.md or C:\\Users\\ada\\notes.md', 'see [HOME]/notes.md or [HOME]\\notes.md'],
])('%s is reported as %s', (text, redacted) => {
  expect(redactFeedback(text)).toBe(redacted);
});

test('a service is reached safely, and gets only the key of its own gateway', () => {
  const refused = ['http://a.test/', 'https://u:p@a.test/', 'https://a.test/?', 'https://a.test/#x', 'a.test'];
  for (const raw of refused) expect(() => serviceURL(raw)).toThrow('invalidService');
  for (const raw of [manifest.desktopServices.feedbackURL, manifest.desktopServices.updateBaseURL]) serviceURL(raw);

  expect(kessamDesktopServices('http://127.0.0.1:1/').updateBaseURL).toBe(
    'http://127.0.0.1:1/api/v1/ostrel/desktop/releases/',
  );
  expect(kessamDesktopServices('nonsense')).toEqual({ feedbackURL: '', updateBaseURL: '' });
  expect(updateServiceURL('http://test.kessam.example/api/v1/ostrel/desktop/releases/')).toBe(
    'https://api.kessam.example/api/v1/ostrel/desktop/releases/',
  );

  const credential = { baseURL: 'https://gateway.test/api/v1', apiKey: ' key ' };
  const receivers = ['https://gateway.test/f', 'https://other.test/f', 'http://gateway.test/f', ''];
  expect(receivers.map((url) => feedbackAuthorization(url, credential))).toEqual(['Bearer key', '', '', '']);
});
