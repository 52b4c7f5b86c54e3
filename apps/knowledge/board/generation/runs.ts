import { shallowReactive } from 'vue';
import { errorMessage } from '../../../../src/common/errors.ts';

export interface Progress {
  phase: 'prepare' | 'run' | 'save' | 'ingest';
  /** What there is of the text so far. */
  text: string;
  /** Which of the outputs is being taken in, and of how many. */
  at: number;
  of: number;
}

export interface Run extends Progress {
  status: 'working' | 'error';
  error: string;
}

export interface RunControl {
  /** Shows how far the work is. Throws once it was stopped, and so ends it. */
  tell(progress: Partial<Progress>): void;
  /** Shows a text as it comes in. */
  showText(text: string): void;
}

class Stopped extends Error {}

/** A provider's refusal is quoted as it came, and its message is all that means something to the user. */
function reasonOf(error: unknown): string {
  return errorMessage(error).replace(/\{[^]*?"message"\s*:\s*("(?:[^"\\]|\\.)*")[^]*$/, (quoted, message: string) => {
    try {
      return String(JSON.parse(message));
    } catch {
      return quoted;
    }
  });
}

/** What the cards are at, by their keys. A run ends with its work, and not with its board: that may be closed. */
export function createRuns() {
  const runs = shallowReactive(new Map<string, Run>());
  return {
    /** The run under way, or the last one when that has failed. */
    of: (card: string): Run | undefined => runs.get(card),
    isWorking: (card: string) => runs.get(card)?.status === 'working',
    /** Whatever it still brings is dropped. */
    stop: (card: string) => void runs.delete(card),

    /** Takes the place of the card's earlier run. A failure is shown on the card. */
    async start(card: string, work: (control: RunControl) => Promise<unknown>): Promise<void> {
      const run: Run = shallowReactive({
        status: 'working',
        phase: 'prepare',
        text: '',
        at: 0,
        of: 0,
        error: '',
      });
      runs.set(card, run);
      const tell = (progress: Partial<Progress>) => {
        if (runs.get(card) !== run) throw new Stopped();
        Object.assign(run, progress);
      };
      try {
        await work({ tell, showText: (text) => void (run.text = text) });
        if (runs.get(card) === run) runs.delete(card);
      } catch (error) {
        if (!(error instanceof Stopped)) Object.assign(run, { status: 'error', error: reasonOf(error) });
      }
    },
  };
}
