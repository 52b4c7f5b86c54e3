import { write } from '../../suite/package/zip.ts';
import { open } from '../../suite/package/source-package.ts';
import { OtherWindows } from '../../suite/page/other-windows.ts';
import { edited } from '../../suite/source/origins.ts';
import type { Block } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import { replaceBlocks } from '../model/places.ts';
import { readDocument } from '../read/document.ts';
import { saveDocument } from '../write/save.ts';
import { tableOfRows } from './fragments.ts';

/** What was copied, and the document whose lists and styles it names. */
interface Copied {
  doc: Doc;
  blocks: readonly Block[];
}

interface Given {
  file: ArrayBuffer;
  /** The rows that were copied of the file's table, which is there as a whole. */
  rows?: readonly [from: number, to: number];
}

async function givenOf({ doc, blocks }: Copied): Promise<Given> {
  const [copy] = blocks;
  const table = tableOfRows(doc, blocks);
  const rows = copy?.t === 'tbl' ? copy.rows : [];
  const from = table?.rows.findIndex((row) => row === rows[0]) ?? -1;
  const all = doc.main.blocks.length;
  const whole = replaceBlocks(doc, { path: ['main', 'blocks'], i: 0 }, all, table && from >= 0 ? [table] : blocks);
  const { files } = await saveDocument(whole, 'docx');
  const file = await (await write(files)).arrayBuffer();
  return { file, ...(from >= 0 && { rows: [from, from + rows.length] }) };
}

/** Texts that were copied in other windows, with their notes, pictures and styles, which HTML would lose. */
export class OtherDocuments {
  private readonly windows: OtherWindows<Given>;

  /** `give` has what was copied, if that is what the token stands for. */
  constructor(give: (token: string) => Copied | null) {
    this.windows = new OtherWindows('wrennal-text', (token) => {
      const copied = give(token);
      return copied && givenOf(copied);
    });
  }

  async ask(token: string): Promise<Copied | null> {
    const given = await this.windows.ask(token);
    if (!given) return null;
    const doc = readDocument(await open(new Uint8Array(given.file)));
    const { rows } = given;
    const blocks = doc.main.blocks.map((block) =>
      rows && block.t === 'tbl' ? edited(block, { rows: block.rows.slice(...rows) }) : block,
    );
    return { doc, blocks };
  }
}
