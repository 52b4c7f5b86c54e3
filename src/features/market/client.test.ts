/*
 * Runs the market client against a market server on the loopback interface, with a temporary home,
 * through requests, publishing and installing. A test gets its own server, paths and client from
 * setUp() and bends the server's answers through overrides, which pair a request pattern with a
 * handler. The outcome is judged by what the client gave or threw, which requests the server
 * recorded, and what is left on disk. Overrides last until cleared, so tests that go through
 * several failures clear them in between.
 */
import { randomBytes } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import { readTree, soundApp } from '../../../test/support/app-package.ts';
import { tempDir, tempHome, writeTree } from '../../../test/support/home.ts';
import { sendJson } from '../../../test/support/loopback.ts';
import { loopbackMarket, PUBLISHER_KEY } from '../../../test/support/market.ts';
import { MARKET_UPLOAD_CANCELLED, type MarketProgress } from '../../common/market.ts';
import { withDefaults } from '../../platform/foundation/config/defaults.ts';
import { KESSAM_PRESET } from '../../platform/foundation/gateway-preset.ts';
import { createI18n } from '../../platform/foundation/i18n/i18n.ts';
import { ensurePaths, getPaths } from '../../platform/foundation/paths.ts';
import { readZip } from '../../platform/foundation/zip/read-zip.ts';
import { createMarketClient } from './client.ts';
import type { AccountCredential } from './publish-keys.ts';
import { computeStatus } from '../../common/market-status.ts';

/**
 * Random bytes do not compress, so the archive stays above 18,000 bytes and is large enough to be
 * sent in several parts and cut off at chosen points.
 */
const NOISE = { 'assets/noise': randomBytes(18_000) };
/**
 * Polls after a millisecond, so waiting for the market's verdict does not slow the tests.
 */
const FAST = { pollIntervalMs: 1 };

async function setUp() {
  const market = await loopbackMarket();
  tempHome();
  const paths = getPaths();
  ensurePaths(paths);
  // The client reads this through getters, so a test can replace the config or the account after
  // the client has been made.
  const settings = { config: withDefaults(market.config), account: null as AccountCredential };
  const client = createMarketClient({
    getConfig: () => settings.config,
    getAccountCredential: () => settings.account,
    getI18n: () => createI18n('en'),
    paths,
  });
  const dir = writeTree(join(paths.apps, 'notes'), soundApp('notes', { summary: 'old' }, NOISE));
  const store = join(paths.uploads, 'market');
  // Looks at the folder anew on each call and takes the first match. With no match it gives the
  // store folder itself, on which a file read fails.
  const stored = (ending: string) => join(store, readdirSync(store).find((name) => name.endsWith(ending)) ?? '');
  return { market, paths, settings, client, dir, store, stored };
}

describe('keys and requests', () => {
  const provider = (apiKey: string, baseURL = KESSAM_PRESET.baseURL) => ({ type: 'openai' as const, baseURL, apiKey });

  test('with several publishers the user must choose, and reading needs no key', async () => {
    const { market, settings, client } = await setUp();
    // Three of these cannot publish, each for another reason. The one called far has no key
    // either, yet the list blames its address.
    const providers = {
      z: provider('sk-kessam-z'),
      bad: provider('sk-x'),
      env: provider('env:UNSET_KEY'),
      far: provider('', 'http://x'),
    };
    settings.config = withDefaults({
      ...market.config,
      llm: { defaultModel: 'z/m', providers: { ...providers, ...market.config.llm.providers } },
    });
    expect(
      client
        .listProviderChoices()
        .map(({ id, reason }) => `${id}:${reason}`)
        .join(' '),
    ).toBe('bad:bad_key env:no_key far:not_kessam publisher: z:');
    // Agrees with the provider in the default model "z/m", though publisher stands before it in
    // the list.
    expect(client.defaultPublishProvider()).toBe('z');

    // The default is no more than a suggestion: without a name, a call that needs a key still
    // throws.
    await expect(client.mine()).rejects.toThrow('Several providers');
    await expect(client.mine('bad')).rejects.toThrow('"bad" cannot publish');
    await client.search({ q: 'a b', category: '', page: 2 });
    // A single recorded request shows that both refused calls stopped before the network. The
    // empty category is left out of the query, and the search carries no key.
    expect(market.requests.map(({ line, headers }) => [line, headers.authorization])).toEqual([
      ['GET /apps?q=a+b&page=2', undefined],
    ]);
    expect(await client.verifyKey('publisher')).toEqual({ ok: true, invalid: false });
    expect(await client.verifyKey('z')).toEqual({ ok: false, invalid: true, error: 'bad key' });
  });

  test("a verified login may publish, to its own gateway's market", async () => {
    const { market, settings, client } = await setUp();
    const { baseURL } = market.config.web.market;
    // The address ends in a slash here but not in the account below, and the two must still be
    // taken as the same gateway.
    settings.config = withDefaults({ llm: { providers: { login: provider('token', `${baseURL}/`) } } });
    // The token in the config is not enough; the provider counts once the account credential
    // vouches for it.
    expect(client.hasKey()).toBe(false);
    settings.account = { provider: 'login', apiKey: 'token', baseURL };
    await client.get('x');
    expect(market.requests).toMatchObject([
      { line: 'GET /appstore/apps/x', headers: { authorization: 'Bearer token' } },
    ]);
  });

  test('failures come in words, and only a refusal marks the key bad', async () => {
    const { market, settings, client } = await setUp();
    // A message in the body is preferred, an empty body or one without a message falls back to the
    // status, and plain text is cut at 200 characters.
    for (const [status, body, error] of [
      [503, '{"error":{"message":"down"}}', /later: down$/],
      [502, '', /later: HTTP 502$/],
      [400, 'x'.repeat(300), /^x{200}$/],
      [409, '{}', /HTTP 409/],
    ] as const) {
      // Needed on each pass: a regular expression literal is a new key each time, so set() alone
      // would leave the earlier handler in place.
      market.overrides.clear();
      market.overrides.set(/./, (res) => res.writeHead(status).end(body));
      expect(await client.verifyKey()).toEqual({ ok: false, invalid: false, error: expect.stringMatching(error) });
    }
    market.overrides.clear();
    // Answers with status 200, as the sign-in page of a public network does. That must not pass
    // for a valid key, nor mark the key as bad.
    market.overrides.set(/./, (res) => res.end('Sign in to this network'));
    expect(await client.verifyKey()).toEqual({ ok: false, invalid: false, error: 'Sign in to this network' });
    market.overrides.clear();
    market.overrides.set(/./, (res) => res.destroy());
    await expect(client.search()).rejects.toThrow(/cannot be reached: fetch failed \(.+\)$/);
    settings.config = withDefaults({ web: { market: { ...market.config.web.market, enabled: false } } });
    await expect(client.search()).rejects.toThrow('turned off');
  });

  // The first row needs numeric order, as text order would put 1.10.0 before 1.9.9. In the second,
  // a beta ranks below its release, so there is nothing to upgrade. The fourth lists the newer
  // version last, so the state must come from the highest version, not the first.
  test.each([
    ['1.10.0', ['1.9.9 approved', '1.0.0 approved'], 'upgradable'],
    ['1.2.0-beta', ['1.1.0 rejected', '1.2.0 approved'], 'listed'],
    ['', ['1.3.0 rejected', '1.2.0 approved'], 'rejected'],
    ['', ['1.3.0 rejected', '1.4.0 in_review'], 'pending'],
    ['1.0.0', [], 'not_submitted'],
  ])('local "%s" against %j is %s', (local, listed, state) => {
    const versions = listed.map((text) => ({ version: text.split(' ')[0], status: text.split(' ')[1] }));
    expect(computeStatus(local, { versions }).state).toBe(state);
  });
});

describe('publishing', () => {
  test('sends a signed archive with a clean logo and screenshots, and saves the listing', async () => {
    const { market, client, dir, store } = await setUp();
    writeTree(dir, { 'logo.svg': '<svg onload="x()"></svg>' });
    // Seven go in and six come out. The first loses its folder, the second differs from it only in
    // case and gets a number, and the third has no name and is called after its position. The line
    // break inside the base64 text must be tolerated.
    const screenshots = ['x\\a.png', 'A.png', '', ...'defg'.split('')].map((name) => ({
      name,
      mime: '',
      dataBase64: 'cG\n5n',
    }));
    const phases = new Set<string>();
    const onProgress = ({ phase }: MarketProgress) => phases.add(phase);
    const result = await client.submit('notes', { ...FAST, screenshots, onProgress, override: { changelog: 'A\nB' } });

    expect(result).toMatchObject({ status: 'submitted', meta: { id: 'notes', summary: 'Keeps notes.' } });
    // A set keeps the order of first insertion, so this checks the sequence of phases however
    // often each one reports.
    expect([...phases].join(' ')).toBe('manifest archive init upload complete validate');
    const sent = new Map(
      readZip(market.releases.get('notes')?.archive ?? Buffer.of()).map(({ path, data }) => [path, String(data)]),
    );
    // The first five entries are the manifest and the package's four files: SKILL.md, app.js, the
    // noise and the logo.
    expect([...sent.keys()].slice(5).join(' ').replaceAll('__screenshots__/', '')).toBe(
      'a.png A-2.png shot-3.png d e f',
    );
    expect(sent.get('logo.svg')).toBe('<svg></svg>');
    // The override is saved to the user's own file too, so disk and archive hold the same text.
    expect(sent.get('SKILL.md')).toBe(readFileSync(join(dir, 'SKILL.md'), 'utf8'));
    // A changelog of two lines must become an indented YAML block, or its second line would break
    // the front matter.
    expect(sent.get('SKILL.md')).toMatch(/changelog: \|\n {2}A\n {2}B\nplatforms: vovazore\n---/);
    // After a success neither the archive nor the state for resuming it may remain.
    expect(readdirSync(store)).toEqual([]);
    expect(await client.status('notes')).toMatchObject({ state: 'listed', mine: true, localVersion: '1.0.0' });
  });

  test("what is not the user's own sound app is neither changed nor sent", async () => {
    const { market, client, dir } = await setUp();
    const before = readTree(dir);
    for (const target of ['mivo.notes', '..', tempDir()])
      await expect(client.submit(target)).rejects.toThrow('Only your own');
    await expect(client.submit('none')).rejects.toThrow('no app "none"');
    // Both problems are reported together, so the user can deal with them in one go.
    await expect(client.submit('notes', { override: { version: '2.0.0', nameEn: '' } })).rejects.toMatchObject({
      problems: [{ field: 'title-en' }, { code: 'FM_BAD_VERSION', detail: '2.0.0 ≠ 1.0.0' }],
    });
    // Covers all the refusals above: nothing was requested and nothing on disk changed.
    expect([market.requests, readTree(dir)]).toEqual([[], before]);
    // Five characters cannot be whole base64, because a group with a single character left over
    // encodes no byte.
    const screenshots = [{ name: 'a', mime: '', dataBase64: 'abcde' }];
    await expect(client.submit('notes', { screenshots })).rejects.toThrow('invalid screenshot (a)');
  });

  test('a market without archives gets one request', async () => {
    const { market, client, dir } = await setUp();
    writeTree(dir, { 'service.js': 'export default () => createService();' });
    // Answers the first POST with a finished submission in place of an upload session.
    market.overrides.set(/^POST/, (res) => sendJson(res, { data: { id: 7 } }));
    expect(await client.submit(dir)).toMatchObject({ id: 7, meta: { id: 'notes' } });
    const { line, json } = market.requests.at(-1) ?? {};
    // SKILL.md and app.js are not listed among the files. The service script is, and it also
    // travels in a field of its own.
    expect([line, Object.keys(json?.files ?? {})]).toEqual(['POST /apps', ['service.js', 'assets/noise']]);
    expect(json).toMatchObject({
      logo: expect.stringContaining('🗒'),
      serviceJs: expect.stringContaining('createService'),
    });
  });

  test('a web page in place of an answer is no submission', async () => {
    const { market, client } = await setUp();
    // The status is 200, so the client must judge the body. The expected message also shows that
    // the markup is stripped.
    market.overrides.set(/./, (res) => res.end('<h1>Sign in to this network</h1>'));
    await expect(client.submit('notes')).rejects.toThrow('The upload failed: Sign in');
  });

  test('a failed upload resumes from a rebuilt archive, and a planted state deletes nothing else', async () => {
    const { market, client, store, stored } = await setUp();
    // The first three parts arrive and the fourth loses its connection, which leaves a session
    // that can be resumed.
    market.overrides.set(/parts\/4/, (res) => res.destroy());
    await expect(client.submit('notes')).rejects.toThrow('The upload failed');
    market.overrides.clear();
    // Empties the record, so that the list checked below holds the second attempt alone.
    market.takeLines(/./);

    const victim = join(writeTree(tempDir(), { victim: 'mine' }), 'victim');
    const state = JSON.parse(readFileSync(stored('.json'), 'utf8')) as object;
    // The state now names a file outside the store. The resume must neither send that file nor
    // delete it when it tidies up.
    writeFileSync(stored('.json'), JSON.stringify({ ...state, archiveFile: victim }));
    // Forces a rebuild. The parts already sent are still of use only because equal input gives an
    // equal archive, byte for byte.
    rmSync(stored('.zip'));
    // Leftovers of several kinds: an expired state that also names the outside file, its archive,
    // a state that does not parse, and a packing folder from a process that died.
    writeTree(store, {
      'old.json': JSON.stringify({ updatedAt: '2001-01-01', archiveFile: victim }),
      'old.zip': '',
      'bad.json': '{',
      'ostrel-market-killed/package.zip': '',
    });
    // Sets the folder's times to the epoch, so it counts as abandoned and not as one in use.
    utimesSync(join(store, 'ostrel-market-killed'), 0, 0);

    await client.submit('notes', FAST);
    // No request opens a new session, and parts 1 to 3 are not sent again.
    expect(market.takeLines(/^P/)).toEqual([
      'PUT /uploads/u1/parts/4',
      'PUT /uploads/u1/parts/5',
      'POST /uploads/u1/complete',
    ]);
    expect([readdirSync(store), existsSync(victim)]).toEqual([[], true]);
  });

  test('an upload that the market has forgotten or rejected leaves nothing to resume', async () => {
    const { market, client, store } = await setUp();
    // The first answer says that the session is gone, the second that it ended in a rejection.
    // Either way a later attempt must start afresh.
    for (const [body, status, message] of [
      [{}, 410, 'upload session expired'],
      [{ status: 'rejected', rejectReason: 'spam' }, 200, 'The upload failed: spam'],
    ] as const) {
      market.overrides.clear();
      market.overrides.set(/^GET \/uploads/, (res) => sendJson(res, body, status));
      await expect(client.submit('notes')).rejects.toThrow(message);
      expect(readdirSync(store)).toEqual([]);
    }
  });

  // The last column is the number of uploads that stay on the market. Once completion has begun, a
  // cancel no longer withdraws.
  test.each([
    ['a cancel among the parts withdraws', /parts\/2/, MARKET_UPLOAD_CANCELLED, 0],
    ['any other abort keeps', /parts\/2/, 'OTHER', 1],
    ['a cancel during completion keeps', /complete/, MARKET_UPLOAD_CANCELLED, 1],
  ])('%s the upload', async (_, request, code, kept) => {
    const { market, client, store } = await setUp();
    const [controller, reason] = [new AbortController(), Object.assign(new Error('stop'), { code })];
    // Not awaited, since submit() has yet to send the request. The abort comes while that request
    // hangs.
    void market.stall(request).then(() => controller.abort(reason));
    await expect(client.submit('notes', { signal: controller.signal })).rejects.toBe(reason);
    // A kept upload has two files in the store, its state and its archive, hence the doubling.
    expect([market.uploads.size, readdirSync(store).length]).toEqual([kept, kept * 2]);
  });
});

describe('installing', () => {
  async function stocked() {
    const setting = await setUp();
    const archive = await setting.market.stock('notes', '2.0.0', soundApp('notes', {}, NOISE));
    writeTree(setting.paths.mivos, { 'notes/old.js': 'old' });
    // The recursive listing also shows that no staging folder is left beside the installed app.
    const untouched = () =>
      expect(readdirSync(setting.paths.mivos, { recursive: true })).toEqual(['notes', join('notes', 'old.js')]);
    return { ...setting, archive, untouched };
  }

  test('a download survives stale addresses, silence, ignored and wrong ranges, and never shows the key', async () => {
    const { market, client, paths, archive } = await stocked();
    // One mishap per request, in this order: a stale address, a whole answer cut off at 3,000
    // bytes, a range that was not asked for, and 5,000 bytes followed by silence without an end.
    const mishaps: Parameters<typeof market.overrides.set>[1][] = [
      (res) => res.writeHead(403).end(),
      (res) => res.end(archive.subarray(0, 3000)),
      (res) => res.writeHead(206, { 'content-range': `bytes 0-9/${archive.length}` }).end('wrong part'),
      (res) => void res.writeHead(200).write(archive.subarray(0, 5000)),
    ];
    // Once the list is empty the handler returns false, which leaves the request to the server's
    // usual answer.
    market.overrides.set(/blobs/, (res, request) => (mishaps.shift() ?? (() => false))(res, request));
    // The last mishap keeps its connection open, so it is this idle limit that ends it.
    const installed = await client.install('notes', 'latest', undefined, { idleTimeoutMs: 1500 });

    expect(installed).toEqual({ id: 'notes', version: '2.0.0', dir: join(paths.mivos, 'notes'), files: 3 });
    expect(Object.keys(readTree(paths.mivos))).toEqual(['notes/SKILL.md', 'notes/app.js', 'notes/assets/noise']);
    // The key goes to the market's own addresses and must be absent from requests for the blobs.
    for (const { line, headers } of market.requests) {
      expect(headers.authorization).toBe(line.includes('blobs') ? undefined : `Bearer ${PUBLISHER_KEY}`);
    }
    // Fetching a fresh address must not count as another install.
    expect(market.takeLines(/install=1/)).toHaveLength(1);
  });

  test('a short answer is not asked for again for ever', async () => {
    const { market, client, archive, untouched } = await stocked();
    market.overrides.set(/blobs/, (res) => res.end(archive.subarray(0, 100)));
    await expect(client.install('notes')).rejects.toThrow('archive download size mismatch');
    // The number of attempts is bounded even though the server answers each of them with some
    // data.
    expect(market.takeLines(/blobs/)).toHaveLength(7);
    untouched();
  });

  test('an archive that is swapped, or that holds another app or none, is refused', async () => {
    const { market, client, untouched } = await stocked();
    await market.stock('other', '1.0.0', soundApp('other'));
    market.overrides.set(/blobs/, (res) => {
      // The last release in the map ends up under "notes", which is the other app. The 403 then
      // makes the client ask for a new address, and it finds different metadata.
      for (const release of market.releases.values()) market.releases.set('notes', release);
      res.writeHead(403).end();
    });
    await expect(client.install('notes')).rejects.toThrow('re-signed archive metadata changed');
    market.overrides.clear();
    // The swap is still in place, but now from the first request on, so the metadata agrees with
    // itself and the mismatch shows only in the archive's manifest.
    await expect(client.install('notes')).rejects.toThrow('zip: manifest id mismatch');
    await expect(client.install('../notes')).rejects.toThrow('not a valid app id');
    await market.stock('notes', '3.0.0', { 'SKILL.md': 'Notes' });
    await expect(client.install('notes')).rejects.toThrow('the package has no app.js');
    untouched();
  });

  test('a market without archives sends files, of which only those of a package are installed', async () => {
    const { market, client, paths, untouched } = await stocked();
    // The handler below sends this same object, so files added later appear in the next answer.
    const files: Record<string, object> = { '../evil.js': { content: 'x' } };
    market.overrides.set(/download/, (res) => sendJson(res, { version: '3.0.0', files }));
    await expect(client.install('notes')).rejects.toThrow('nothing to install');
    untouched();
    files['SKILL.md'] = { content: 'Notes' };
    files['Logo.svg'] = { content: '<svg><script>x</script></svg>' };
    // A logo and a SKILL.md do not make a package without app.js.
    await expect(client.install('notes')).rejects.toThrow('nothing to install');
    untouched();
    files['app.js'] = { encoding: 'base64', content: 'cG5n' };
    // Three files count; the one whose path leads out of the folder is dropped without failing the
    // install.
    expect(await client.install('notes')).toMatchObject({ version: '3.0.0', files: 3 });
    const installed = { 'notes/SKILL.md': 'Notes', 'notes/logo.svg': '<svg></svg>', 'notes/app.js': 'png' };
    // The logo is stored in lower case without its script, and the base64 content is decoded.
    expect(readTree(paths.mivos)).toEqual(installed);
  });
});
