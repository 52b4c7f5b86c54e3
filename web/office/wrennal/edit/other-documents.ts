import { write } from '../../suite/package/zip.ts';
import { open } from '../../suite/package/source-package.ts';
import { OtherWindows } from '../../suite/page/other-windows.ts';
import type { Block } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import { replaceBlocks } from '../model/places.ts';
import { readDocument } from '../read/document.ts';
import { saveDocument } from '../write/save.ts';

/** What was copied, and the document whose lists and styles it names. */
interface Copied {
  doc: Doc;
  blocks: readonly Block[];
}

async function fileOf({ doc, blocks }: Copied): Promise<ArrayBuffer> {
  const all = doc.main.blocks.length;
  const { files } = await saveDocument(replaceBlocks(doc, { path: ['main', 'blocks'], i: 0 }, all, blocks), 'docx');
  return (await write(files)).arrayBuffer();
}

/** Texts that were copied in other windows, with their notes, pictures and styles, which HTML would lose. */
export class OtherDocuments {
  private readonly windows: OtherWindows<ArrayBuffer>;

  /** `give` has what was copied, if that is what the token stands for. */
  constructor(give: (token: string) => Copied | null) {
    this.windows = new OtherWindows('wrennal-text', (token) => {
      const copied = give(token);
      return copied && fileOf(copied);
    });
  }

  async ask(token: string): Promise<Doc | null> {
    const file = await this.windows.ask(token);
    return file && readDocument(await open(new Uint8Array(file)));
  }
}
