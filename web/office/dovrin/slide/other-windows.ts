import { open } from '../../suite/package/source-package.ts';
import type { Deck } from '../model/deck.ts';
import { readDeck } from '../read/deck.ts';

/** An open window answers at once that it has what is asked for, and then takes its time to write it. */
const ANSWER_MS = 300;
const WRITE_MS = 10_000;

type Message = { wants: string } | { has: string } | { is: string; file: ArrayBuffer };

/** What was copied in other windows, slides or objects on one. Nothing is written before somebody wants it. */
export class OtherWindows {
  private readonly channel: BroadcastChannel;

  /** `give` writes a presentation with what was copied, if that is what the name stands for. */
  constructor(kind: 'slides' | 'objects', give: (name: string) => Promise<Blob> | null) {
    this.channel = new BroadcastChannel(`dovrin-${kind}`);
    this.channel.addEventListener('message', ({ data }: MessageEvent<Message>) => {
      const writing = 'wants' in data ? give(data.wants) : null;
      if (!writing || !('wants' in data)) return;
      const is = data.wants;
      this.channel.postMessage({ has: is });
      void writing.then(async (file) => this.channel.postMessage({ is, file: await file.arrayBuffer() }));
    });
  }

  /** The presentation with that name, or null when no window has it. */
  async ask(name: string): Promise<Deck | null> {
    const file = await new Promise<ArrayBuffer | null>((resolve) => {
      const listening = new AbortController();
      const finish = (found: ArrayBuffer | null) => {
        clearTimeout(timer);
        listening.abort();
        resolve(found);
      };
      let timer = setTimeout(() => finish(null), ANSWER_MS);
      this.channel.addEventListener(
        'message',
        ({ data }: MessageEvent<Message>) => {
          if ('is' in data && data.is === name) finish(data.file);
          if (!('has' in data) || data.has !== name) return;
          clearTimeout(timer);
          timer = setTimeout(() => finish(null), WRITE_MS);
        },
        { signal: listening.signal },
      );
      this.channel.postMessage({ wants: name });
    });
    return file && readDeck(await open(new Uint8Array(file)));
  }
}
