import type { InstructionText } from '../../agent/agents-md.ts';
import { argumentLines, legible } from '../../agent/tools/question.ts';
import type { Confirm } from '../../platform/foundation/turn/handlers.ts';
import { createInstructionConsent } from '../../platform/security/instruction-consent.ts';
import type { AgentHarness } from './contract.ts';

/** One question shows no more than somebody would read; longer texts are never followed. */
const MOST_CHARS = 50_000;

/** Asks the user about instructions that a command may have written: all at once, and about each text once. */
export function createInstructionQuestions(
  harness: Pick<AgentHarness, 'i18n' | 'paths' | 'reloadSkills' | 'security'>,
) {
  const declined = new Set<string>();

  return async function ask(
    withheld: readonly InstructionText[],
    confirm: Confirm,
    signal?: AbortSignal,
  ): Promise<void> {
    const { i18n, paths, security } = harness;
    const open = withheld.filter(({ path, text }) => !declined.has(path + text));
    const mode = security.approvalMode();
    if (open.length === 0 || mode === 'deny') return;
    const shown = whatFits(open);
    if (shown.length === 0) return;
    const texts = shown.map(({ path, text }) => argumentLines({ [path]: text }).join('\n'));
    const question = legible([i18n.t('tools.confirmInstructionsRead'), ...texts].join('\n\n'), i18n.t);
    const answer = mode === 'allow' || (await confirm(question));
    // Neither silence nor a stopped turn is a no: the question comes back with the next message.
    if (answer === false && !signal?.aborted) for (const { path, text } of open) declined.add(path + text);
    if (!answer) return;
    const consent = createInstructionConsent(paths.root);
    for (const { path, text } of shown) consent.give(path, text);
    harness.reloadSkills();
  };
}

function whatFits(texts: readonly InstructionText[]): InstructionText[] {
  const shown: InstructionText[] = [];
  let room = MOST_CHARS;
  for (const { path, text } of texts) {
    const length = path.length + text.length;
    if (length > room) continue;
    shown.push({ path, text });
    room -= length;
  }
  return shown;
}
