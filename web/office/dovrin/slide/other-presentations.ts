import { open } from '../../suite/package/source-package.ts';
import { OtherWindows } from '../../suite/page/other-windows.ts';
import type { Deck } from '../model/deck.ts';
import { readDeck } from '../read/deck.ts';

/** Presentations that were copied in other windows, with their slides and all that these need. */
export class OtherPresentations {
  private readonly windows: OtherWindows<ArrayBuffer>;

  /** `give` writes one with what was copied, if that is what the name stands for. */
  constructor(kind: 'slides' | 'objects', give: (name: string) => Promise<Blob> | null) {
    this.windows = new OtherWindows(`dovrin-${kind}`, (name) => give(name)?.then((file) => file.arrayBuffer()) ?? null);
  }

  async ask(name: string): Promise<Deck | null> {
    const file = await this.windows.ask(name);
    return file && readDeck(await open(new Uint8Array(file)));
  }
}
