/*
 * Tests the desktop tool from its call down to a real child process that plays the driver from a
 * script and logs what it was sent. Most tests check both sides: the text that the tool answers
 * and the requests that reached the driver, since an action repeated or sent by mistake would not
 * show in the text. The macOS build, the tree format and the chord parser are tested directly,
 * without that driver.
 */
import { chmodSync, existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { describe, expect, test } from 'vitest';
import { tempDir, tempHome } from '../../../test/support/home.ts';
import { whenDone } from '../../../test/support/lifetime.ts';
import { toolBench } from '../../../test/support/tool-context.ts';
import type { JsonObject } from '../../common/json.ts';
import { createDesktopTool } from './desktop-tool.ts';
import { createDarwinPlatform } from './driver/darwin.ts';
import { parseKey } from './keys.ts';
import { createDesktopSessions } from './sessions.ts';
import { formatDesktopTree } from './tree/format.ts';

const DRIVER = join(import.meta.dirname, 'fixtures/scripted-driver.js');
const APPROVED = '[The user approved this call.]\n\n';
/**
 * The code is what makes withRefRetry look for the element again.
 */
const STALE = { error: { code: 'stale_ref', message: 'gone' } };

const button = (h: string, name: string) => ({ h, role: 'push button', name });
const tree = (...nodes: object[]) => ({ app: 'Notes', window: 'Draft', nodes });

/** The tool on a real child process that answers from `script`, with "Notes" as the target. */
function desktop(script: JsonObject, { rpcTimeoutMs = 30_000 } = {}) {
  // The driver reads its script from this file and logs each request as a line of JSON beside it,
  // under the same name with ".log".
  const file = join(tempDir(), 'script.json');
  writeFileSync(file, JSON.stringify({ frontmost: { app: 'Notes' }, ...script }));
  // A short settling time keeps the observations after an action from slowing the tests.
  const getConfig = () => ({ settleMs: 20 });
  const driverFactory = () => ({ command: process.execPath, args: [DRIVER, file] });
  const sessions = createDesktopSessions({ driverFactory, getConfig, rpcTimeoutMs });
  whenDone(sessions.closeDriver);
  sessions.setTarget('Notes');
  const { run, questions } = toolBench([createDesktopTool({ sessions, getConfig })], { answer: true });
  const requests = () => readFileSync(`${file}.log`, 'utf8').trim().split('\n');
  return {
    sessions,
    questions,
    // The bench approves each question, which puts a preface on the content; it is removed so that
    // tests compare the answer alone.
    act: async (action: string, args = {}) => (await run('desktop', { action, ...args })).content.replace(APPROVED, ''),
    sent: (method: string) =>
      requests()
        .map((line): JsonObject => JSON.parse(line))
        .filter((request) => request.method === method),
  };
}

describe('the driver', () => {
  test('is started once for calls that arrive together, and forgets its references when it has been idle', async () => {
    const { act, sent, sessions } = desktop({ tree: tree(button('a', 'Save')) });
    // Both calls find no driver running. A single ping shows that they shared one start instead of
    // racing to two.
    await Promise.all([sessions.rpc('apps', {}), act('snapshot')]);
    expect(sent('ping')).toHaveLength(1);
    sessions.setGetConfig(() => ({ idleTimeoutMs: 1 }));
    await sessions.ensureDriver();
    await expect.poll(sessions.status).toMatchObject({ driver: 'stopped', refs: 0, targetApp: 'Notes' });
    // Number 1 was the Save button before the stop. The target outlives the driver, but its
    // references do not.
    expect(await act('click', { ref: '1' })).toBe('error: stale_ref\nunknown or stale ref: 1');
  });

  test.each([
    ['hang', 'error: timeout\ndriver rpc "click" timed out after 1500ms'],
    ['die', 'error: driver_unavailable\ndesktop driver exited (code=3 signal=none): an unknown catastrophe\n'],
  ])('is asked again for a read, but never for a click, when it was to %s', async (mishap, failure) => {
    // The mishap meets the first request for "apps", and the second gets the list. A click gets
    // the same script, so a repeat would succeed and show up in the log.
    const script = { apps: [mishap, { apps: [{ name: 'Notes', pid: 7 }] }], tree: tree(button('a', 'Send')) };
    const { act, sent, sessions } = desktop({ ...script, click: [mishap, {}] }, { rpcTimeoutMs: 1500 });
    expect(await act('apps')).toBe('Notes (pid 7)');
    await act('snapshot');
    // The last words of the dying driver contain "unknown", which would pass for a stale reference
    // if withRefRetry went by the message. The click may already have happened, so it must not be
    // sent twice.
    expect(await act('click', { ref: '1' })).toBe(failure);
    expect(sent('click')).toHaveLength(1);
    expect(sessions.status().driver).toBe('stopped');
  });

  test('that cannot be started says why', async () => {
    const sessions = createDesktopSessions({ driverFactory: () => ({ command: '/no/such/python', args: [] }) });
    // The s flag lets the pattern run across the line breaks of the stderr text.
    await expect(sessions.rpc('apps', {})).rejects.toThrow(/^desktop driver handshake failed: .*stderr: .*ENOENT/s);
    await expect(createDesktopSessions().rpc('apps', {})).rejects.toMatchObject({ code: 'not_supported' });
  });

  test('of macOS is built once, under a name that only a whole program gets', async () => {
    const swiftc = join(tempHome().dir, 'swiftc');
    const compileWith = (script: string) => {
      // The fake compiler leaves half a file at its output path before it succeeds or fails, as an
      // interrupted build would.
      writeFileSync(swiftc, `#!/bin/sh\necho half > "$3"\n${script}`);
      chmodSync(swiftc, 0o755);
      return spec.prepare?.();
    };
    const spec = createDarwinPlatform({ swiftc }).driverSpec();
    await expect(compileWith('echo no SDK >&2; exit 1')).rejects.toThrow('xcode-select --install): no SDK');
    // The failed build leaves nothing behind that could be taken for a finished driver.
    expect(readdirSync(dirname(spec.command))).toEqual([]);
    await compileWith('');
    // This compiler would fail if it were called. The step passes because the program built just
    // before is reused.
    await compileWith('exit 1');
    expect(existsSync(spec.command)).toBe(true);
  });
});

describe('a stale reference', () => {
  test.each([
    ['is healed by the one element that looks like it', [button('b', 'Delete')], ['a', 'b']],
    ['fails when two look like it', [button('b', 'Delete'), button('c', 'Delete')], ['a']],
    ['fails when none does', [button('b', 'Undo')], ['a']],
  ])('%s', async (_title, rebuilt, clicked) => {
    // The first click is refused as stale. The tool then takes a new snapshot and sends a second
    // click if exactly one element matches the old role and name.
    const { act, sent } = desktop({ tree: [tree(button('a', 'Delete')), tree(...rebuilt)], click: [STALE, {}] });
    await act('snapshot');
    // The scripted answer to the second click names no method, hence the question mark.
    expect(await act('click', { ref: '1' })).toContain(clicked.length > 1 ? 'click via ?' : 'error: stale_ref');
    expect(sent('click').map(({ h }) => h)).toEqual(clicked);
  });

  test('is not mistaken for the element that has its number after a restart in the same run', async () => {
    // The wait kills the driver, and the new one lists the buttons in reverse. Reference 1 must
    // still mean Keep: the click tries its old handle "a" and then "x", and not "y", which is
    // Erase and now comes first.
    const { act, sent } = desktop({
      tree: [tree(button('a', 'Keep'), button('b', 'Erase')), tree(button('y', 'Erase'), button('x', 'Keep'))],
      has_window: ['die', { has: true }],
      click: [STALE, {}],
    });
    await act('snapshot');
    await act('run', { steps: [{ do: 'wait' }, { do: 'snapshot' }, { do: 'click', ref: '1' }] });
    expect(sent('click').map(({ h }) => h)).toEqual(['a', 'x']);
  });
});

test('an input asks the user, raises the target, and waits for the screen to change', async () => {
  const before = tree(button('a', 'Save'));
  // The trees serve the snapshot, the look right after the click and the look after the pause.
  // With a settling time of 20 ms there is one pause, so three walks are expected in all.
  const { act, sent, questions } = desktop({
    tree: [before, before, tree(button('b', 'Saved'))],
    frontmost: { app: 'Mail' },
    activate: { activated: false },
    click: { via: 'mouse' },
  });
  expect(await act('snapshot')).toBe(
    `app: Notes\nwindow: Draft\nplatform: ${process.platform}\n\nsnapshot:\n[ref=1] button "Save"`,
  );
  // The answer starts with the warning, as the application and window are those already shown. The
  // new button gets number 2, because 1 still belongs to the old one.
  expect(await act('click', { ref: '1' })).toMatch(
    /^Warning: Notes .*\nclick via mouse\n\nsnapshot:\n\+\+ added \+\+\n\[ref=2] button "Saved"\n-- removed --\n/,
  );
  expect(sent('tree')).toHaveLength(3);
  // There is one question for two calls: the click asked and the snapshot did not.
  expect(questions).toEqual([{ text: 'Operate the desktop: click Notes\n\nref: 1', requireUserConfirmation: true }]);
});

test('a driver without a search of its own has its tree searched', async () => {
  const { act, sent } = desktop({
    find: { error: { code: 'not_supported' } },
    tree: tree(button('a', 'Open'), { h: 'b', role: 'label', name: 'Save' }, button('c', 'Save all')),
  });
  // "AXButton" and "push button" both become "button", so the label named Save is left out, and
  // "save" matches "Save all" whatever the case.
  expect(await act('find', { text: 'save', role: 'AXButton', max: 500 })).toMatch(/\n\[ref=1] button "Save all"$/);
  expect([sent('find'), sent('tree')]).toMatchObject([[{ max: 100 }], [{ maxNodes: 800 }]]);
});

test.each([
  ['press', { keys: ['Ctrl+A', 'Foo+Bar'] }, '"Foo+Bar" is not a key'],
  ['click', { ref: 'null' }, 'error: bad_request\ninvalid ref: null'],
  ['fill', { fields: [{ ref: '1', value: 'x' }, { value: 'y' }] }, 'fill needs a "ref"'],
  ['screenshot', { path: '/etc/shot.jpg' }, 'error: driver_unavailable\n'],
  ['run', { steps: [{ do: 'hover' }] }, 'error: not_supported\nThere is no step "hover"'],
  ['run', { steps: [{ do: 'expect' }] }, 'error: bad_request\nstep 1 (expect) failed: expect needs value_contains'],
  [
    'run',
    { steps: [{ do: 'snapshot' }, { do: 'wait', timeout_ms: 1 }] },
    'error: driver_unavailable\nstep 2 (wait) failed: error: timeout\nwait for window timed out after 1ms',
  ],
  [
    'run',
    { steps: [{ do: 'expect', window_contains: 'Saved', timeout_ms: 1 }] },
    'error: timeout\nstep 1 (expect) failed: expect failed after 1ms: window_contains "Saved"',
  ],
])('%s with %j fails and sends no input', async (action, args, failure) => {
  const { act, sent } = desktop({ tree: tree(button('a', 'Save')) });
  // Makes reference 1 valid, so that the fill row fails for its second field and not for an
  // unknown reference. Likewise Ctrl+A is a good chord, and its absence from the log shows that
  // all keys are parsed before one is sent.
  await act('snapshot');
  expect(await act(action, args)).toContain(failure);
  expect(['key', 'click', 'set_value', 'screenshot'].flatMap(sent)).toEqual([]);
});

test('a snapshot speaks of every platform in the same words, and leaves out what says nothing', () => {
  const nodes = [
    { h: 1, role: 'Pane', name: 'Side bar' },
    { h: 2, role: 'AXButton', depth: 12, states: ['disabled'] },
    { h: 3, role: 'Edit', name: 'x'.repeat(81), value: 'say "hi"', depth: 1 },
    { h: 4, role: 'table cell' },
    { h: 5, role: 'icon', name: 'Logo', value: 'logo.png' },
  ];
  // Unnamed cells and the plain pane vanish, and numbers go to the lines that remain. Indentation
  // stops at eight levels, so depth 12 gives 16 spaces, and a name of 81 characters is cut to 80.
  expect(formatDesktopTree(nodes).text.split('\n')).toEqual([
    `${' '.repeat(16)}[ref=1] button disabled`,
    `  [ref=2] textfield "${'x'.repeat(80)}…" value="say \\"hi\\""`,
    '[ref=3] image "Logo"',
  ]);
  // Full mode keeps the pane, as a group, and the limit of 1 drops the rest.
  expect(formatDesktopTree(nodes, { mode: 'full', maxNodes: 1 }).text).toBe('[ref=1] group "Side bar"');
});

// Aliases collapse, so Ctrl and Control count once. A chord needs exactly one key besides its
// modifiers, and "constructor" must not be found among the inherited names of an object.
test.each<readonly [string, object | null]>([
  ['CmdOrCtrl + Shift + A', { key: 'a', mods: ['cmdorctrl', 'shift'] }],
  ['Return+Ctrl+Control', { key: 'enter', mods: ['ctrl'] }],
  ...['Shift', 'Ctrl+A+B', 'PgUp', 'Ctrl++', 'constructor'].map((chord) => [chord, null] as const),
])('the chord %s is read as %j', (chord, parsed) => {
  expect(parseKey(chord)).toEqual(parsed);
});
