import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { DrawingObject } from '../../../web/office/suite/drawing/model.ts';
import { writeObjects } from '../../../web/office/suite/drawing/write/objects.ts';
import { writeContext } from '../../../web/office/suite/drawing/write/part-context.ts';
import { formats } from '../../../web/office/suite/package/formats.ts';
import { open } from '../../../web/office/suite/package/source-package.ts';
import { write } from '../../../web/office/suite/package/zip.ts';
import { savePackage } from '../../../web/office/suite/source/save-package.ts';
import { tempDir } from '../home.ts';
import { deckFile } from '../office-files.ts';

const SLIDE = 'ppt/slides/slide1.xml';

/** Writes a deck whose first slide has these objects, and gives its path. */
export async function drawnDeck(objects: readonly DrawingObject[]): Promise<string> {
  const pkg = await open(readFileSync(await deckFile()));
  const { files } = savePackage({
    pkg,
    doc: {},
    format: formats.pptx!,
    parts: [
      {
        name: SLIDE,
        source: SLIDE,
        changed: true,
        write: (rels, session) =>
          writeObjects(
            pkg.text(SLIDE) ?? '',
            objects,
            writeContext({ session, rels, vocabulary: 'p', media: new Map(), from: { pkg, part: SLIDE } }),
          ),
      },
    ],
  });
  const file = join(tempDir(), 'drawn.pptx');
  writeFileSync(file, new Uint8Array(await (await write(files)).arrayBuffer()));
  return file;
}
