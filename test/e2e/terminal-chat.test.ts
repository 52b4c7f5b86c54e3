/*
 * Runs the program in a pseudo-terminal and checks what a user would see while typing,
 * interrupting, suspending and leaving. `setUp` prepares a scripted model, a workspace and a home;
 * `chat` also starts the program and waits for its prompt. The tests then take turns between
 * typing and waiting for the screen, since a key sent too early could reach another state. Where
 * timing matters, `heldReply` or a promise keeps the model's answer back until the screen is
 * ready.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir, tempHome } from '../support/home.ts';
import { call, scriptedModel, type Step } from '../support/model.ts';
import { LAUNCHER } from '../support/program.ts';
import { startInTerminal } from '../support/terminal.ts';

const OSTREL = [process.execPath, LAUNCHER];
const CTRL_C = '\x03';
/**
 * Matches an empty prompt with the status row as the last thing on the screen. With a draft such
 * as `› my draft`, or with output below the row, it does not match.
 */
const IDLE = /\n›\n● .*$/;

type Screen = ReturnType<typeof startInTerminal>;

/**
 * The separator tells a status row from other lines. Counting the rows finds both leftovers of an
 * earlier drawing and a row that was not removed on exit.
 */
const statusRows = (screen: Screen) => screen.lines().filter((line) => line.includes('  │  '));

async function setUp(steps: Step[]) {
  const model = await scriptedModel(steps);
  const workspace = tempDir();
  const home = tempHome({ ...model.config, ui: { language: 'en' }, security: { workspaceRoot: workspace } });
  return { model, workspace, home };
}

async function chat(steps: Step[]) {
  const setup = await setUp(steps);
  const screen = startInTerminal(setup.home, OSTREL);
  await screen.shows(IDLE);
  return { ...setup, screen };
}

/** A reply whose pieces come when the test sends them. */
function heldReply() {
  const { readable, writable } = new TransformStream<string, string>();
  const writer = writable.getWriter();
  // The write is not awaited, because its promise may stay pending until the program reads the
  // piece.
  return { step: { text: readable }, send: (text: string) => void writer.write(text), end: () => void writer.close() };
}

test('from an empty home: the wizard, a chat, exit and resume', async () => {
  // The `aside` text turns up in the wizard's `It said:` line, while the two steps are left for
  // the two chat messages.
  const model = await scriptedModel(['Nice to meet you.', 'You are Ada.'], { aside: 'Hello there!' });
  const home = tempHome();
  const first = startInTerminal(home, OSTREL);
  await first.answer('Language [1]', '2');
  await first.answer('Provider [1]', '3');
  await first.answer('API address', model.baseURL);
  await first.answer('API key, or', 'sk-very-secret');
  await first.answer(/Model.*\]:/, 'model');
  await first.answer(IDLE, 'I am Ada');
  await first.shows('▸ Nice to meet you.');
  await first.answer(IDLE, '/exit');
  expect(await first.ended()).toBe(0);
  expect(first.text()).toContain('It said: Hello there!');
  // The key must not show on the screen, although it is saved in the configuration.
  expect(first.text()).not.toContain('sk-very-secret');
  expect(statusRows(first)).toEqual([]);
  expect(JSON.parse(readFileSync(home.configFile, 'utf8')).llm.providers.openai.apiKey).toBe('sk-very-secret');

  const second = startInTerminal(home, [...OSTREL, 'resume']);
  await second.shows(/Continuing session .*\n.* › I am Ada/);
  // The Up key fetches the last message of the earlier run, and the text typed next is added to
  // it.
  second.type('\x1b[A');
  await second.answer(/\n› I am Ada\n● /, ', who am I?');
  await second.shows(/▸ You are Ada\.\n\n›\n● /);
  expect(JSON.stringify(model.requests[1])).toContain('Nice to meet you.');
  second.type(CTRL_C);
  expect(await second.ended()).toBe(0);
  expect(second.text()).toContain('Goodbye');
  expect(readdirSync(join(home.dataRoot, 'sessions')).filter((name) => name.endsWith('.lock'))).toEqual([]);
});

test('Ctrl+C cancels the wizard, which has saved only the language', async () => {
  const home = tempHome();
  const screen = startInTerminal(home, OSTREL);
  // An empty answer takes the default, which is Chinese, so the next prompt is already in that
  // language.
  await screen.answer('Language [1]', '');
  await screen.shows('选择服务商 [1]');
  screen.type(CTRL_C);
  expect(await screen.ended()).toBe(0);
  expect(screen.text()).toContain('已取消配置');
  expect(JSON.parse(readFileSync(home.configFile, 'utf8'))).toEqual({ ui: { language: 'zh-CN' } });
});

test('typing, a resize and a large paste leave a Chinese stream unbroken', async () => {
  const reply = heldReply();
  const { screen, model } = await chat([reply.step, 'Got it.']);
  // The index makes every piece unique, so each poll waits for that very piece.
  const pieces = Array.from({ length: 30 }, (_, index) => `第${index}段文字，`);
  const pasted = Array.from({ length: 2000 }, (_, index) => `line ${index}`).join('\n');

  screen.type('讲个故事\r');
  for (const [index, piece] of pieces.entries()) {
    reply.send(piece);
    // A character is typed after each of the first five pieces, with the resize among them, so the
    // draft ends as five characters. Joining the lines makes the comparison independent of where
    // the text wraps.
    if (index < 5) screen.type('好');
    await expect.poll(() => screen.lines().join('')).toContain(piece);
    if (index === 2) screen.resize(100, 30);
  }
  // The escape sequences are those of a bracketed paste. The line breaks between them belong to
  // the text and must not send it, and the prompt shows a short label for the 2000 lines.
  screen.type(`\x1b[200~${pasted}\x1b[201~`);
  await screen.answer('› 好好好好好[Pasted text·2000 lines]', '');
  expect(screen.lines().join('')).toContain(`▸ ${pieces.join('')}`);
  expect(statusRows(screen)).toHaveLength(1);

  reply.end();
  await screen.shows('▸ Got it.');
  // Inside the request's JSON the line breaks are escaped, so the expected text is escaped in the
  // same way and `slice` takes off its quotes.
  expect(JSON.stringify(model.requests[1])).toContain(JSON.stringify(`好好好好好${pasted}`).slice(1, -1));
  expect(statusRows(screen)).toHaveLength(1);
});

test('an approval stays readable after hostile output; y allows and Ctrl+C refuses', async () => {
  // The first sequence would hide all the text after it. The second, which clears the screen, is
  // split between two pieces and is complete only when they are joined; the third would set the
  // window title.
  const hostile = { text: ['Trust\x1b[8m me\x1b[2', 'J\x1b]0;title\x07.'], ...call('exec', { command: 'touch one' }) };
  const { screen, workspace } = await chat([hostile, call('exec', { command: 'touch two' }), 'Done.']);
  screen.type('go\r');
  await screen.answer(/› go\n▸ Trust me\.\n[^]*touch one[^]*Allow\? \[y\/N\]\n/, 'y');
  await screen.shows(/touch two[^]*Allow\? \[y\/N\]\n/);
  // Refusing ends only this call: the model still gets its turn and says `Done.`
  screen.type(CTRL_C);
  await screen.shows(/✗ [^]*▸ Done\./);
  expect([existsSync(join(workspace, 'one')), existsSync(join(workspace, 'two'))]).toEqual([true, false]);
});

test('a question is answered by number, and the draft comes back', async () => {
  // The question is held back until the draft is on the screen, so that it interrupts a user who
  // is typing.
  const asked = Promise.withResolvers<ReturnType<typeof call>>();
  const { screen, model } = await chat([() => asked.promise, 'Blue it is.']);
  screen.type('paint\rmy draft');
  await screen.shows('› my draft');
  const options = [{ label: 'Red' }, { label: 'Blue' }];
  asked.resolve(call('clarify', { questions: [{ id: 'colour', prompt: 'Which colour?', type: 'single', options }] }));
  await screen.answer(/2\) Blue[^]*Choose 1-/, '2');
  await screen.shows(/▸ Blue it is\.\n\n› my draft\n● /);
  // The model is told the label `Blue`, not the number that was typed.
  expect(model.requests[1]?.messages.findLast(({ role }) => role === 'tool')?.content).toContain('Blue');
});

test('Ctrl+C clears the line first, then stops the reply, then leaves', async () => {
  const reply = heldReply();
  const { screen } = await chat([reply.step]);
  screen.type('go\r');
  reply.send('Once upon a time, ');
  await screen.shows('▸ Once upon a');
  screen.type('draft');
  await screen.shows('› draft');
  screen.type(CTRL_C);
  // The reply must still be running here. Waiting for the draft to go keeps the next Ctrl+C from
  // arriving while there is a line to clear.
  await expect.poll(screen.text).not.toMatch(/draft|Stopping/);
  screen.type(CTRL_C);
  await screen.shows(/Stopped\.\n\n›\n● /);
  screen.type(CTRL_C);
  expect(await screen.ended()).toBe(0);
});

test.skipIf(process.platform === 'win32')('Ctrl+Z returns to the shell, and fg to the chat as it was', async () => {
  const { home } = await setUp(['Before.', 'After.']);
  // The fixed prompt and the C locale make the shell's own output, such as `Stopped`, predictable.
  const screen = startInTerminal(home, ['bash', '--norc', '-i'], { PS1: 'shell$ ', LC_ALL: 'C' });
  // By way of a second shell, which must stop too, like the launcher that handed over to a newer Node.
  await screen.answer('shell$', `sh -c '"$@"; :' - ${OSTREL.join(' ')}`);
  await screen.answer(IDLE, 'one');
  await screen.shows(/▸ Before\.\n\n›\n● /);
  // Ctrl+Z arrives with `tw` in the line. After `fg` the chat is drawn again with that draft, and
  // the `o` completes it to `two`.
  screen.type('tw\x1a');
  await screen.answer(/Stopped[^]*shell\$$/, 'fg');
  await screen.answer(/fg\n[^]*▸ Before\.\n\n› tw\n● /, 'o');
  await screen.shows('› two\n▸ After.');
  expect(statusRows(screen)).toHaveLength(1);
  screen.type('/exit\r');
  await screen.shows(/\/exit\nshell\$$/);
});

test.skipIf(process.platform === 'win32')(
  'piped lines on a terminal get a status row that goes at the end',
  async () => {
    const reply = heldReply();
    const { home } = await setUp([reply.step]);
    // Input comes from the pipe while output goes to the terminal. The `-` fills `$0`, so that
    // `$@` holds just the program's command.
    const screen = startInTerminal(home, ['sh', '-c', 'echo hello | "$@"', '-', ...OSTREL]);
    reply.send('Hi there, ');
    await screen.shows('› hello\n▸ Hi');
    // The row is below the text while the reply runs, and is gone once the program has ended.
    expect(screen.lines().at(-1)).toContain('test/model');
    reply.end();
    expect(await screen.ended()).toBe(0);
    expect(statusRows(screen)).toEqual([]);
  },
);
