import { uid } from '../core/data.ts';

/** An open window answers at once that it has what is asked for, and then takes its time to make it. */
const ANSWER_MS = 300;
const MAKE_MS = 10_000;

type Message<Given> =
  | { wants: string; question: string }
  | { has: string }
  | { lacked: string }
  | { is: string; given: Given | null };

/** Only pages of a safe address have them. */
const locks = () => navigator.locks as LockManager | undefined;

/** What was copied in other windows of the suite. Nothing is made before somebody wants it. */
export class OtherWindows<Given> {
  private readonly kind: string;
  private readonly channel: BroadcastChannel;

  /** `give` makes what was copied, if that is what the name stands for. */
  constructor(kind: string, give: (name: string) => Promise<Given> | null) {
    this.kind = kind;
    this.channel = new BroadcastChannel(kind);
    this.channel.addEventListener('message', ({ data }: MessageEvent<Message<Given>>) => {
      if (!('wants' in data)) return;
      const is = data.wants;
      const making = give(is);
      if (!making) {
        this.channel.postMessage({ lacked: data.question });
        return;
      }
      this.channel.postMessage({ has: is });
      // Whoever asks needn't wait for what can't be made.
      const given = making.catch(() => null);
      void given.then((made) => this.channel.postMessage({ is, given: made }));
    });
    // Held for as long as the window is open, so that others know of it.
    void locks()?.request(kind, { mode: 'shared' }, () => new Promise(() => {}));
  }

  /** How many could answer. Where pages have no locks, nobody knows. */
  private async others(): Promise<number> {
    const { held = [] } = (await locks()?.query()) ?? {};
    const open = held.filter(({ name }) => name === this.kind).length;
    return open > 0 ? open - 1 : Infinity;
  }

  /** What goes by that name, or null when no window has it. */
  async ask(name: string): Promise<Given | null> {
    let left = await this.others();
    if (left === 0) return null;
    const question = uid('q');
    return new Promise((resolve) => {
      const listening = new AbortController();
      const finish = (found: Given | null) => {
        clearTimeout(timer);
        listening.abort();
        resolve(found);
      };
      let timer = setTimeout(() => finish(null), ANSWER_MS);
      this.channel.addEventListener(
        'message',
        ({ data }: MessageEvent<Message<Given>>) => {
          if ('is' in data && data.is === name) finish(data.given);
          if ('lacked' in data && data.lacked === question) {
            left--;
            if (left === 0) finish(null);
          }
          if (!('has' in data) || data.has !== name) return;
          clearTimeout(timer);
          timer = setTimeout(() => finish(null), MAKE_MS);
        },
        { signal: listening.signal },
      );
      this.channel.postMessage({ wants: name, question });
    });
  }
}
