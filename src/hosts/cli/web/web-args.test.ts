import { expect, test } from 'vitest';
import { isOstrelCommand } from '../../../platform/foundation/process/process-identity.ts';
import { listenOptions, parseWebArgs } from './web-args.ts';

test.each([
  ['-p 0 --host ::1 --token --open junk', { OSTREL_WEB_PORT: '80' }, { port: 0, host: '::1', token: '--open' }],
  ['--open', { OSTREL_WEB_PORT: '80', OSTREL_WEB_HOST: '0.0.0.0' }, { port: 80, host: '0.0.0.0' }],
  ['', { OSTREL_WEB_PORT: '', OSTREL_WEB_HOST: '', OSTREL_WEB_TOKEN: '' }, { token: '' }],
])('"%s" with %j listens on %j', (line, env, expected) => {
  expect(listenOptions(parseWebArgs(line.split(' ')), env)).toEqual(expected);
});

test.each([
  ['node /opt/app/bin/ostrel.js web', true],
  ['/usr/bin/node --inspect /usr/local/bin/vovazore', true],
  ['"C:\\Program Files\\nodejs\\node.exe" "C:\\My Apps\\bin\\ostrel.js" web', true],
  ['/Applications/VovazoRE.app/Contents/MacOS/VovazoRE', true],
  ['node server.js', false],
  ['node /home/ada/.ostrel/workspace/server.js', false],
  ['vim bin/ostrel.js', false],
  ['', false],
])('%s is this program: %s', (command, ours) => {
  expect(isOstrelCommand(command)).toBe(ours);
});
