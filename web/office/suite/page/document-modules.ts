/*
 * Gathers the suite's document modules into one object for a page. Number formatting is created
 * for the given language on each call; the other modules are shared between calls.
 */
import { officeCrypto } from '../crypto/office-crypto.ts';
import { sha } from '../crypto/sha.ts';
import { geom } from '../drawing/geometry/geom.ts';
import { dml } from '../drawing/read/dml.ts';
import { metafile } from '../metafile/metafile.ts';
import { createNumfmt } from '../numbers/numfmt.ts';
import { opc } from '../package/opc.ts';
import { decode, esc, parse, source } from '../package/xml-tree.ts';
import { tiff } from '../picture/tiff.ts';
import { crc32, decode as decodeText, encode, inflateRawOwn, read, write } from '../package/zip.ts';

/** What reads and writes documents, as a page in that language offers it on its `L`. */
export function documentModules(language: string) {
  // Both `xmlTree` and `xml` lead to this one object. Its `decode` is the XML module's, whereas
  // `zip.decode` turns UTF-8 bytes into text.
  const xmlTree = { parse, decode, source, esc };
  const zip = { read, write, crc32, inflateRawOwn, encode, decode: decodeText };
  return {
    opc,
    zip,
    xmlTree,
    xml: xmlTree,
    sha,
    officeCrypto,
    numfmt: createNumfmt(language),
    dml,
    geom,
    metafile,
    tiff,
  };
}
