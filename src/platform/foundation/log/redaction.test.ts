/*
 * Runs credential-bearing commands, URLs, tokens and JSON through the two redaction functions and
 * compares the exact output. The tables check both directions: a secret must go, and text that
 * only resembles one, or a command standing next to one, must stay. redactResource starts from the
 * result of redactLoggedText, so a change to a shared rule can show up in either group.
 */
import { expect, test } from 'vitest';
import { redactLoggedText, redactResource } from './redaction.ts';

/**
 * Upper-case letters and digits fit each token pattern used here, and X keeps the run from being
 * hexadecimal. Lengths must be even, since each repeat adds two characters.
 */
const filler = (length: number) => 'X7'.repeat(length / 2);
const pem = (edge: string) => `-----${edge} RSA PRIVATE KEY-----`;

// Rules run in sequence: the token rule first turns "Bearer abcdefgh" into "Bearer ***", then the
// Authorization rule masks the word Bearer, which gives "*** ***". Options match without regard to
// case, so the port in -P3306 goes as well.
test.each([
  [`use sk-${filler(12)}, AKIA${filler(16)}, ghp_${filler(20)} or xoxb-${filler(10)}`, 'use ***, ***, *** or ***'],
  [`a eyJ${filler(8)}.${filler(8)}.${filler(8)} b`, 'a *** b'],
  [`a ${pem('BEGIN')}\nabc\n${pem('END')} b`, 'a *** b'],
  ['Authorization: Bearer abcdefgh', 'Authorization: *** ***'],
  ['set "DB_PASS=two words" && run', 'set "DB_PASS=***" && run'],
  [String.raw`DB_PASSWORD="a \" b"c\ d next`, 'DB_PASSWORD=*** next'],
  [`{'api-key': 'never closed`, `{'api-key': ***`],
  ['GET /x?token=abcd&page=2', 'GET /x?token=***&page=2'],
  ['postgres://ann:hunter2@db/x', 'postgres://ann:***@db/x'],
  ['tool --pass hunter2 --token --verbose', 'tool --pass *** --token --verbose'],
  [`mysql -P3306 -u root -p'a;b' db; mkdir -pv x`, 'mysql -P*** -u root -p*** db; mkdir -pv x'],
  ['sshpass -p hunter2 ssh host', 'sshpass -p *** ssh host'],
  [`curl -s --user "ann:a b" -u bob host`, `curl -s --user "ann:***" -u bob host`],
  ['MYSQL_PWD = hunter2 bypass=1', 'MYSQL_PWD = *** bypass=1'],
  ['net user ann hunter2 /add', 'net user ann *** /add'],
  ['redis-cli -a hunter2 AUTH ann hunter2 | cat', 'redis-cli -a *** AUTH ***| cat'],
  [`CREATE USER ann identified by 'a b';`, 'CREATE USER ann identified by ***;'],
  ['cmdkey /pass:hunter2', 'cmdkey /pass:***'],
  [' { "passwd": "x", "n": [1, "Bearer abcdefgh"] } ', '{"passwd":"***","n":[1,"Bearer ***"]}'],
  [String.raw`{"body":"{ \"cookie\": \"x\" }"}`, String.raw`{"body":"{\"cookie\":\"***\"}"}`],
  ['[not json token=abc]', '[not json token=***'],
])('%j is logged as %j', (text, logged) => {
  expect(redactLoggedText(text)).toBe(logged);
});

// An unquoted # makes the quoting unsure, so that row is matched without quotation marks being
// paired; the value then stops at the semicolon and make stays visible.
test.each([
  [`echo "API_KEY=" ; make "x"`, `echo "API_KEY=" ; make "x"`],
  ['API_KEY="ab$(make x)" true', 'API_KEY=***$(make x)" true'],
  ['API_KEY="a$b`make x`" true', 'API_KEY=***`make x`" true'],
  ['API_KEY=ab>~/.makerc', 'API_KEY=***>~/.makerc'],
  [`echo 'TOKEN=abc' && make 'x'`, `echo 'TOKEN=***' && make 'x'`],
  [`sh -c 'echo "PASSWORD=a" ; make "x"'`, `sh -c 'echo "PASSWORD=***" ; make "x"'`],
  [`echo "mysql -p" ; make "x"`, `echo "mysql -p" ; make "x"`],
  [`echo a #'\necho "SECRET=" ; make "x"`, `echo a #'\necho "SECRET=***; make "x"`],
  [`make -H "Token: "'a b' host "x"`, `make -H "Token: "*** host "x"`],
  [
    `echo ${pem('BEGIN')}\nmake ${filler(20)}\necho ${pem('END')}`,
    `echo ${pem('BEGIN')}\nmake ***\necho ${pem('END')}`,
  ],
])('no command hides behind a made-up credential: %j', (text, logged) => {
  expect(redactLoggedText(text)).toBe(logged);
  expect(redactResource(text)).toContain('make');
});

test.each(['net user ann /delete', 'mysql -p db', 'mysql\nmkdir -pv x', 'http://host:8080/a@b', `eyJ${filler(20)}`])(
  '%j holds no credential',
  (text) => expect(redactLoggedText(text)).toBe(text),
);

// Walking 50,000 levels overflows the stack; the error is caught and the text rules mask the token
// instead.
test('JSON that nests too deeply to walk is still redacted', () => {
  expect(redactLoggedText(`${'['.repeat(50_000)}"token=hunter2"${']'.repeat(50_000)}`)).not.toContain('hunter2');
});

// The last row is 3000 characters long and is cut to 2000.
test.each([
  ['curl -H Bearer x host', 'curl -H Bearer *** host'],
  ['run KEY = "a b" monkey=1', 'run KEY=*** monkey=1'],
  [`git show ${'ab12'.repeat(10)}`, 'git show ***'],
  [`echo ${filler(32)}==`, 'echo ***'],
  ['/home/ann/projects/workstation/src/platform/a.ts', '/home/ann/projects/workstation/src/platform/a.ts'],
  ['a '.repeat(1500), 'a '.repeat(1000)],
])('a resource loses whatever looks like a key (%#)', (resource, recorded) => {
  expect(redactResource(resource)).toBe(recorded);
});
