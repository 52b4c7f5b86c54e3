/*
 * Runs one piped chat per interface language against a scripted model, and reports how large the
 * tool definitions in its first request are.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { tempHome } from '../test/support/home.ts';
import { scriptedModel } from '../test/support/model.ts';
import { LAUNCHER } from '../test/support/program.ts';
import { report } from './measure.ts';

/** The room that small models can spare, in kilobytes. */
const ROOM = 50;

for (const language of ['en', 'zh-CN'] as const) {
  const model = await scriptedModel(['Hello.']);
  const { env, dir: cwd } = tempHome({ ...model.config, ui: { language } });
  const chat = spawn(process.execPath, [LAUNCHER], { env, cwd, stdio: ['pipe', 'ignore', 'inherit'] });
  chat.stdin.end('Hello\n');
  await once(chat, 'exit');
  // Bytes and not characters, since a Chinese character takes three in UTF-8. Without a request or
  // its tools, byteLength() throws, so no false zero is reported.
  const kilobytes = Buffer.byteLength(JSON.stringify(model.requests[0]?.tools)) / 1000;
  report(`The tools in a request (${language})`, { ours: kilobytes, reference: ROOM, target: 1, unit: 'KB' });
}
