/*
 * Drives the `market` commands against a market on the loopback interface, whose request log and
 * overrides let the tests see and disturb the traffic. One test interrupts an upload, resumes it
 * and installs the result for another user; the other collects the reasons for which a publish is
 * turned down.
 */
import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { soundApp } from '../support/app-package.ts';
import { tempHome, writeTree } from '../support/home.ts';
import { sendJson } from '../support/loopback.ts';
import { loopbackMarket } from '../support/market.ts';
import { runProgram, startProgram } from '../support/program.ts';

const ENGLISH = { ui: { language: 'en' } };

test('a publish that is killed between parts resumes, and the app installs in a fresh home', async () => {
  const market = await loopbackMarket();
  const author = tempHome({ ...market.config, ...ENGLISH });
  // Random bytes hardly compress, so the package stays large enough to be sent in several parts.
  const noise = randomBytes(18_000);
  writeTree(join(author.dataRoot, 'apps/notes'), soundApp('notes', {}, { 'assets/noise': noise }));

  // The stall is set before the program starts, so that part 4 cannot slip through. Once it is
  // reached, parts 1 to 3 are done and the kill leaves a half-finished upload.
  const reached = market.stall(/parts\/4/);
  const first = startProgram(author, ['market', 'publish', 'notes']);
  await reached;
  await first.stop('SIGKILL');
  market.overrides.clear();
  // Empties the log, so that the lines taken below come from the resumed run.
  market.takeLines(/./);

  const resumed = await runProgram(author, ['market', 'publish', 'notes']);
  expect(resumed).toMatchObject({ status: 0, stdout: 'Submitted notes 1.0.0 for review.\n' });
  // The pattern would also catch an `init` request, so the two lines prove that no new upload was
  // begun and that parts 1 to 3 were not sent again.
  expect(market.takeLines(/^PUT|init/)).toEqual(['PUT /uploads/u1/parts/4', 'PUT /uploads/u1/parts/5']);
  expect((await runProgram(author, ['market', '--provider=publisher', 'mine'])).stdout).toBe(
    '  notes  v1.0.0  1.0.0:approved\n',
  );

  // The second home gets just the `web` settings and shares no files with the author's.
  const user = tempHome({ web: market.config.web, ...ENGLISH });
  expect((await runProgram(user, ['market', 'search', 'no'])).stdout).toBe(
    '  notes  v1.0.0  Notes\n      Keeps notes.\n',
  );
  expect(await runProgram(user, ['market', 'install', 'notes@1.0.0'])).toMatchObject({ status: 0 });
  expect(readFileSync(join(user.dataRoot, 'mivos/notes/assets/noise'))).toEqual(noise);
});

test('every refusal to publish ends with status 1', async () => {
  const market = await loopbackMarket();
  const home = tempHome({ ...market.config, ...ENGLISH });
  writeTree(join(home.dataRoot, 'apps/notes'), soundApp());
  writeTree(join(home.dataRoot, 'apps/draft'), soundApp('draft', { icon: '🚧', changelog: '' }));
  // The market already holds 1.0.0, the version of the local app, and an equal version is not a
  // higher one.
  await market.stock('notes', '1.0.0', soundApp());
  const publish = (...words: string[]) => runProgram(home, ['market', 'publish', ...words]);
  const refused = (text: RegExp) => ({ status: 1, stdout: expect.stringMatching(text) });

  expect(await publish('draft')).toMatchObject(refused(/\n {2}- .*: changelog\n$/));
  expect(await publish('notes')).toMatchObject(refused(/higher than the published 1\.0\.0/));
  expect(await publish('notes', '-p', 'other')).toMatchObject(refused(/"other" cannot publish/));
  // The suggested id ends in an escape sequence that clears a terminal. The expected output stops
  // right after `notes-2`, so the sequence must not be printed.
  market.overrides.set(/preflight/, (res) => sendJson(res, { conflict: true, suggestions: { id: 'notes-2\x1b[2J' } }));
  expect(await publish('notes')).toMatchObject(refused(/suggested id: notes-2\n$/));
});
