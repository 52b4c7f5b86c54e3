import type { Core } from '../core.ts';
import type { Connection } from './bus.ts';

interface Question<Answer> {
  /** The one client that is asked; the question lapses when it leaves. */
  asked?: Connection;
  timeoutMs: number;
  /** The answer when the time is up, where that is not the one of a lapsed question. */
  late?: Answer;
}

/** What the server has asked of its clients, until an answer comes, the time is up or the server closes. */
export function createQuestions<Answer>({ bus, lifetime }: Core, lapsed: Answer) {
  const open = new Map<string, { asked?: Connection; settle: (answer: Answer) => void }>();

  bus.onDisconnect((conn) => {
    for (const { asked, settle } of open.values()) if (asked === conn) settle(lapsed);
  });
  lifetime.onClose(() => {
    for (const { settle } of open.values()) settle(lapsed);
  });

  return {
    /** The caller sends the question itself. */
    awaitAnswer(id: string, { asked, timeoutMs, late = lapsed }: Question<Answer>): Promise<Answer> {
      return new Promise((resolve) => {
        const cancelTimer = lifetime.after(timeoutMs, () => settle(late));
        function settle(answer: Answer): void {
          cancelTimer();
          open.delete(id);
          resolve(answer);
        }
        open.set(id, { asked, settle });
      });
    },
    askedOf: (id: string) => open.get(id)?.asked,
    /** The first answer counts. One that nobody waits for does nothing. */
    answer: (id: string, answer: Answer) => open.get(id)?.settle(answer),
  };
}
