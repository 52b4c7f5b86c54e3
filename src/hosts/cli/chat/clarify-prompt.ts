/*
 * Asks a list of questions on the terminal and gathers the answers into items. `runClarifyPrompt`
 * takes them in order, `askQuestion` parts free text from choices, and each prompt goes through
 * `askUntil`, which repeats it until the answer is accepted. Giving up travels as an `AbortError`
 * from whatever depth and becomes `cancelled` at the top, so the answers collected before it are
 * dropped. The timed reading underneath is exported as well, for single questions outside such a
 * list.
 */
import { isAbortError } from '../../../common/errors.ts';
import type {
  ClarifyAnswerItem,
  ClarifyAnswers,
  ClarifyQuestion,
  ClarifyRequest,
} from '../../../common/interaction.ts';
import { c } from '../../../platform/foundation/colors.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { plainText } from '../text/sanitize.ts';
import { layoutWidth, wrapText } from '../text/wrap.ts';

interface ClarifyTerminal {
  write: (text: string) => void;
  /** An `AbortError` cancels the clarification. */
  ask: (prompt: string, timeout?: AbortSignal) => Promise<string>;
  t: Translate;
  cols?: number;
  /** How long to wait for each answer; without it, for as long as the user takes. */
  timeoutMs?: number;
}

type ChoiceQuestion = Exclude<ClarifyQuestion, { type: 'text' }>;

/** Asks the agent's questions one by one. "q" at any prompt gives them all up. */
export async function runClarifyPrompt(request: ClarifyRequest, terminal: ClarifyTerminal): Promise<ClarifyAnswers> {
  const { write, t, cols } = terminal;
  const { title, intro, questions } = request;
  const count = questions.length;
  const heading = title
    ? `${plainText(title)}\n${t('cli.clarify.countHint', { count })}`
    : t('cli.clarify.header', { count });
  write(`\n${c.cyan(heading)}\n`);
  if (intro) write(`${c.gray(wrapText(plainText(intro), layoutWidth(cols), '  '))}\n`);

  try {
    const items: ClarifyAnswerItem[] = [];
    for (const [index, question] of questions.entries()) {
      write(`\n${formatClarifyQuestion(question, index, t, cols)}\n`);
      items.push({ id: question.id, ...(await askQuestion(question, terminal)) });
    }
    return { items };
  } catch (error) {
    // Only an abort counts as giving up; a broken terminal must not pass for a cancelled request.
    if (!isAbortError(error)) throw error;
    write(`${c.gray(t('cli.clarify.cancelledNotice'))}\n`);
    return { cancelled: true };
  }
}

function formatClarifyQuestion(question: ClarifyQuestion, index: number, t: Translate, cols?: number): string {
  const lines = [
    `${index + 1}. ${plainText(question.prompt)}${question.optional ? t('cli.clarify.optionalMark') : ''}`,
  ];
  if (question.type !== 'text') {
    for (const [at, { label, description }] of question.options.entries()) {
      lines.push(`   ${at + 1}) ${plainText(label)}`);
      if (description) lines.push(c.gray(wrapText(plainText(description), layoutWidth(cols), '      ')));
    }
    // The free-text choice takes the number after the last option, so 3 when there are two.
    // `askChoice` relies on the same numbering.
    if (question.allowOther) lines.push(`   ${question.options.length + 1}) ${t('cli.clarify.otherOption')}`);
  }
  return lines.join('\n');
}

async function askQuestion(question: ClarifyQuestion, terminal: ClarifyTerminal): Promise<Partial<ClarifyAnswerItem>> {
  const { t } = terminal;
  const skip = question.optional ? t('cli.clarify.skipSuffix') : '';
  if (question.type === 'text') {
    const hint = question.placeholder && `   ${c.dim(plainText(question.placeholder))}\n`;
    // An empty answer is fine for an optional question; otherwise null makes `askUntil` ask again.
    const accept = (answer: string) => (answer || question.optional ? answer : null);
    return { value: await askUntil(terminal, t('cli.clarify.inputText', { skip }), accept, hint) };
  }
  const choice = await askChoice(question, skip, terminal);
  // An empty note is accepted at once, because only null repeats the prompt, and the item then has
  // no `note` at all.
  const note = question.allowNote && (await askUntil(terminal, t('cli.clarify.noteInput'), (answer) => answer));
  return note ? { ...choice, note } : choice;
}

async function askChoice(
  { type, options, allowOther, optional }: ChoiceQuestion,
  skip: string,
  terminal: ClarifyTerminal,
) {
  const { t } = terminal;
  // `Number(true)` is 1, so two options and the free-text choice give a count of 3.
  const count = options.length + Number(allowOther);
  const prompt = t(type === 'multi' ? 'cli.clarify.chooseMulti' : 'cli.clarify.choose', { count, skip });
  const numbers = await askUntil(terminal, prompt, (answer) => {
    // An empty list stands for a skipped question: it ends as `choice: ''` for a single one and as
    // `choices: []` for a multi one.
    if (!answer) return optional ? [] : null;
    // A single choice must be digits only, since the parser would split `1 2` into two choices.
    const parsed = type === 'multi' || /^\d+$/.test(answer) ? parseMultiChoice(answer, count) : null;
    // Separators alone, such as `,`, parse to an empty list. That is refused even when the
    // question is optional.
    return parsed?.length ? parsed : null;
  });

  // The number of the free-text choice has no option behind it and drops out here: with two
  // options, 2, 3 and 1 give the labels of 2 and 1.
  const choices = numbers.flatMap((number) => options[number - 1]?.label ?? []);
  // Can be true only with `allowOther`, because `count` otherwise stops at the last option.
  const wantsOther = numbers.includes(options.length + 1);
  const other = wantsOther ? await askUntil(terminal, t('cli.clarify.otherInput'), (answer) => answer || null) : '';
  return type === 'single' ? { choice: choices[0] ?? other } : { choices, ...(other && { other }) };
}

/** Repeats a prompt until `accept` makes something of the answer. */
async function askUntil<Value>(
  { ask, write, t, timeoutMs }: ClarifyTerminal,
  prompt: string,
  accept: (answer: string) => Value | null,
  hint = '',
): Promise<Value> {
  for (;;) {
    write(hint);
    // Running out of time counts as `q`, so silence cancels the whole request and not just this
    // question.
    const answer = (await readWithTimeout((timeout) => ask(c.cyan(prompt), timeout), timeoutMs, 'q')).trim();
    // A lone `q` can therefore never be an answer, not even to a free-text question, but longer
    // text that begins with it can.
    if (answer.toLowerCase() === 'q') throw new DOMException('Given up by the user', 'AbortError');
    const value = accept(answer);
    // Compared with null and not tested for truth, because an empty string is a valid answer to an
    // optional text or a note.
    if (value !== null) return value;
    write(`${c.red(t('cli.clarify.invalid'))}\n`);
  }
}

type AskLine = (timeout?: AbortSignal) => Promise<string>;

/** The answer to one question, or `timeoutValue` when none comes in time. Without a time it waits for the user. */
export async function readWithTimeout<Value>(
  ask: AskLine,
  timeoutMs: number | undefined,
  timeoutValue: Value,
): Promise<string | Value> {
  // With no time, zero or a negative one, `ask` gets no signal and no timer is started.
  if (!timeoutMs || timeoutMs <= 0) return ask();
  const timeout = new AbortController();
  const timer = setTimeout(() => timeout.abort(), timeoutMs);
  try {
    return await ask(timeout.signal);
  } catch (error) {
    // Each `AbortError` counts as time running out, also one that `ask` raises for a reason of its
    // own.
    if (!isAbortError(error)) throw error;
    return timeoutValue;
  } finally {
    // After an early answer, a timer left running would keep the process alive until it fired.
    clearTimeout(timer);
  }
}

/** The answer to a question that may go unanswered; null when none comes in time. */
export function readConfirmLine(ask: AskLine, { timeoutMs }: { timeoutMs?: number } = {}): Promise<string | null> {
  return readWithTimeout(ask, timeoutMs, null);
}

/** Each number once, in the order typed; null unless all are from 1 to `max`. */
function parseMultiChoice(input: string, max: number): number[] | null {
  const pieces = input.split(/[\s,，、]+/).filter(Boolean);
  const isChoice = (piece: string) => /^\d+$/.test(piece) && Number(piece) >= 1 && Number(piece) <= max;
  // One bad piece refuses the whole answer: with a `max` of 3, `1, 5` gives null, while `2 3 2`
  // gives 2 and 3. Comparing as numbers makes `02` and `2` the same choice.
  return pieces.every(isChoice) ? [...new Set(pieces.map(Number))] : null;
}
