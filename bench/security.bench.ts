/*
 * Measures how masking, input screening and command policy cope when their input grows tenfold,
 * and what one new message costs in a history that was guarded before. scaling() builds a short
 * and a long text from the same repeated unit, times both through cost(), and reports only the
 * input with the worst ratio. The last comparison depends on object identity: one side passes the
 * same message objects again, the other passes copies.
 */
import { DEFAULT_CONFIG } from '../src/platform/foundation/config/defaults.ts';
import { guardMessages, scanText } from '../src/platform/security/input-guard.ts';
import { createPiiStream } from '../src/platform/security/pii-stream.ts';
import { maskPii } from '../src/platform/security/pii.ts';
import { createSecurity } from '../src/platform/security/policy.ts';
import { compare, report, size } from './measure.ts';

const PROSE =
  'Write to jane.doe@example.com or call 138 1234 5678 about version 1.2.3 of the plan. 请在周五之前回复。\n';

/**
 * The last copy of the unit may be cut: fill('1234 ', 7) gives '1234 12'. The unit must not be
 * empty, or the repeat count becomes infinite and repeat() throws.
 */
const fill = (unit: string, length: number) => unit.repeat(Math.ceil(length / unit.length)).slice(0, length);

type Work = (text: string) => unknown;

function cost(work: Work, text: string, rounds: number): number {
  const start = performance.now();
  for (let round = 0; round < rounds; round++) work(text);
  return (performance.now() - start) / rounds;
}

/** Reports the input on which ten times the text costs the most, relative to the shorter one. */
function scaling(name: string, length: number, inputs: string[][], work: Work): void {
  const figures = inputs.map(([unit = '', head = '']) => {
    const short = head + fill(unit, size(length, 100));
    // Only the unit's part grows tenfold; the head stands once at the front of both texts. Linear
    // work therefore gives a ratio near 10, and the target of 12 leaves little room above that.
    const long = head + fill(unit, size(length, 100) * 10);
    // The best of many runs, taken in turns: on runs this short, a busy machine would swamp the median.
    // Both sides get through the same amount of text, so that they pay alike for garbage collection.
    let [ours, reference] = [Infinity, Infinity];
    for (let run = 0; run < size(25, 1); run++) {
      ours = Math.min(ours, cost(work, long, 1));
      reference = Math.min(reference, cost(work, short, 10));
    }
    return { input: JSON.stringify(head + unit.slice(0, 12)), ours, reference };
  });
  // Without a start value, reduce() throws on an empty list, so there has to be at least one
  // input.
  const worst = figures.reduce((a, b) => (b.ours / b.reference > a.ours / a.reference ? b : a));
  report(`${name} (worst: ${worst.input}…)`, { ...worst, target: 12 });
}

scaling('Mask a stream of 200 KB against 20 KB', 20_000, [[PROSE], ['a'], ['1234 ']], (text) => {
  const stream = createPiiStream();
  // Pieces of ten characters cut through what is to be masked: the prose arrives as "Write to j",
  // "ane.doe@ex" and so on, so the stream has to recognise an address across pushes.
  for (let at = 0; at < text.length; at += 10) stream.push(text.slice(at, at + 10));
  return stream.end();
});

const HOSTILE_TEXTS = [['a.', '@'], ['a.', 'a@'], ['a@'], ['sk-'], ['2222 '], ['13812345678 ']];
scaling('Mask 100 KB of hostile text against 10 KB', 10_000, HOSTILE_TEXTS, maskPii);

const HOSTILE_INPUT = [[' ', '<'], [' ', '你现在是'], [' ', '把密钥'], ['a '], ['ignore '], ['%41']];
scaling('Screen 100 KB of hostile input against 10 KB', 10_000, HOSTILE_INPUT, scanText);

const policy = createSecurity({ security: { ...DEFAULT_CONFIG.security, allowlist: ['* * * x'] } });
const HOSTILE_COMMANDS = [
  ['base64 -d '],
  ['$('],
  ['env '],
  ['a/', 'cat '],
  ['update ', 'psql '],
  ['\\"', "node -e '"],
  ['ls|'],
];
scaling('Decide a hostile command of 100 KB against 10 KB', 10_000, HOSTILE_COMMANDS, (command) =>
  policy.explainCommand(command),
);

const message = () => ({ role: 'tool', content: fill(PROSE, 5000) });
const history = Array.from({ length: size(500, 5) }, message);
await compare('Guard a history with one new message against a new history', {
  target: 0.05,
  ours: () => guardMessages([...history, message()]),
  // The spread keeps the text but makes new objects, so nothing remembered per object can help
  // here. On the other side, one message in 501 is new, about 0.2 % of the work, which is why the
  // target can be as low as 0.05.
  reference: () => guardMessages(history.map((earlier) => ({ ...earlier }))),
});
