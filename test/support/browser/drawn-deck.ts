/*
 * Builds a presentation for a test by writing drawing objects into a slide of an existing package
 * with the suite's own writers. The path form opens a ready-made deck, passes it through the
 * in-memory form and stores the resulting bytes in a temporary folder.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { DrawingObject } from '../../../web/office/suite/drawing/model.ts';
import { writeObjects } from '../../../web/office/suite/drawing/write/objects.ts';
import { newMedia, writeContext } from '../../../web/office/suite/drawing/write/part-context.ts';
import { formats } from '../../../web/office/suite/package/formats.ts';
import { open, type SourcePackage } from '../../../web/office/suite/package/source-package.ts';
import { write } from '../../../web/office/suite/package/zip.ts';
import { type DocumentPart, savePackage } from '../../../web/office/suite/source/save-package.ts';
import { tempDir } from '../home.ts';
import { deckFile } from '../office-files.ts';

const SLIDE = 'ppt/slides/slide1.xml';

/** Saves a presentation in which a slide has these objects, and gives the file. */
export async function withObjects(
  pkg: SourcePackage,
  part: string,
  objects: readonly DrawingObject[],
): Promise<Uint8Array<ArrayBuffer>> {
  // Made before the callback, which isn't async and so couldn't await it.
  const media = await newMedia();
  const writeSlide: DocumentPart['write'] = (rels, session) => {
    const context = writeContext({ session, rels, vocabulary: 'p', media, from: { pkg, part } });
    return writeObjects(pkg.text(part) ?? '', objects, context);
  };
  // The part is its own source and marked as changed; `savePackage` is handed the callback and
  // supplies its relationships and session.
  const parts = [{ name: part, source: part, changed: true, write: writeSlide }];
  const { files } = savePackage({ pkg, doc: {}, format: formats.pptx!, parts });
  // Two waits: one for the zip, one for its bytes.
  return new Uint8Array(await (await write(files)).arrayBuffer());
}

/** Writes a deck whose first slide has these objects, and gives its path. */
export async function drawnDeck(objects: readonly DrawingObject[]): Promise<string> {
  const file = join(tempDir(), 'drawn.pptx');
  writeFileSync(file, await withObjects(await open(readFileSync(await deckFile())), SLIDE, objects));
  return file;
}
