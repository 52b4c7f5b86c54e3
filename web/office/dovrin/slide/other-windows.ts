import { open } from '../../suite/package/source-package.ts';
import type { DrawingObject } from '../../suite/drawing/model.ts';
import { readDeck } from '../read/deck.ts';

/** An open window answers at once that it has what is asked for, and then takes its time to write it. */
const ANSWER_MS = 300;
const WRITE_MS = 10_000;

type Message = { wants: string } | { has: string } | { is: string; file: ArrayBuffer };

/** Objects that were copied in other windows. Nothing is written before somebody wants it. */
export class OtherWindows {
  private readonly channel = new BroadcastChannel('dovrin-clipboard');

  /** `give` writes a presentation of one slide with the copied objects, if these are what the name stands for. */
  constructor(give: (name: string) => Promise<Blob> | null) {
    this.channel.addEventListener('message', ({ data }: MessageEvent<Message>) => {
      const writing = 'wants' in data ? give(data.wants) : null;
      if (!writing || !('wants' in data)) return;
      const is = data.wants;
      this.channel.postMessage({ has: is });
      void writing.then(async (file) => this.channel.postMessage({ is, file: await file.arrayBuffer() }));
    });
  }

  /** The objects with that name, or null when no window has them. */
  async ask(name: string): Promise<readonly DrawingObject[] | null> {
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
    if (!file) return null;
    const [slide] = readDeck(await open(new Uint8Array(file))).slides;
    return slide?.content().objects ?? null;
  }
}
