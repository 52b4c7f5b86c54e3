import type { OpFrame } from '../../../src/common/protocol/frames.ts';
import { WS_OPS } from '../../../src/common/protocol/names.ts';
import { type ConfirmScope, pendingAnswers, resolveClarify, resolveConfirm, skipClarify } from './cards.ts';
import type { ClarifyItem, ConfirmItem } from './items.ts';

export interface AnswerLine {
  sid(): string;
  /** False when the frame could not be sent. */
  send(frame: OpFrame): boolean;
  t(key: 'clarifyNoAnswer'): string;
}

/** Sends the answers to cards. A card settles only once its answer has left, so one answered offline stays open. */
export function createCardAnswers({ sid, send, t }: AnswerLine) {
  function answerConfirm(item: ConfirmItem | null | undefined, allow: boolean, scope: ConfirmScope = 'once'): void {
    if (!item || item.resolved) return;
    if (send({ op: WS_OPS.confirm, sid: sid(), id: item.id, allow: !!allow, scope }))
      resolveConfirm(item, allow, scope);
  }

  /** Null skips the card; with anything else the answers are read from its form. */
  function answerClarify(item: ClarifyItem | null | undefined, given?: unknown): void {
    if (!item || item.resolved) return;
    const answers = given === null ? { cancelled: true } : pendingAnswers(item);
    if (!answers || !send({ op: WS_OPS.clarifyAnswer, sid: sid(), id: item.id, answers })) return;
    if (given === null) skipClarify(item);
    else resolveClarify(item, t('clarifyNoAnswer'));
  }

  return { answerConfirm, answerClarify, skipClarify: (item: ClarifyItem) => answerClarify(item, null) };
}
