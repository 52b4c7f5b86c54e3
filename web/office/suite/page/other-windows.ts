/** An open window answers at once that it has what is asked for, and then takes its time to make it. */
const ANSWER_MS = 300;
const MAKE_MS = 10_000;

type Message<Given> = { wants: string } | { has: string } | { is: string; given: Given | null };

/** What was copied in other windows of the suite. Nothing is made before somebody wants it. */
export class OtherWindows<Given> {
  private readonly channel: BroadcastChannel;

  /** `give` makes what was copied, if that is what the name stands for. */
  constructor(kind: string, give: (name: string) => Promise<Given> | null) {
    this.channel = new BroadcastChannel(kind);
    this.channel.addEventListener('message', ({ data }: MessageEvent<Message<Given>>) => {
      const making = 'wants' in data ? give(data.wants) : null;
      if (!making || !('wants' in data)) return;
      const is = data.wants;
      this.channel.postMessage({ has: is });
      // Whoever asks needn't wait for what can't be made.
      const given = making.catch(() => null);
      void given.then((made) => this.channel.postMessage({ is, given: made }));
    });
  }

  /** What goes by that name, or null when no window has it. */
  ask(name: string): Promise<Given | null> {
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
          if (!('has' in data) || data.has !== name) return;
          clearTimeout(timer);
          timer = setTimeout(() => finish(null), MAKE_MS);
        },
        { signal: listening.signal },
      );
      this.channel.postMessage({ wants: name });
    });
  }
}
